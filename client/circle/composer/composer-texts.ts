import type { Text } from '#common/text.ts'
import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['发表动态', 'New post'],
  publish: ['发表', 'Publish'],
  publishing: ['发表中', 'Publishing'],
  waits: ['没有网络，联网后会继续发表', 'No network. It goes on as soon as there is one.'],
  write: ['说点什么吧...', 'Say something...'],
  media: [(count: number) => `媒体内容 (${count})`, count => `Pictures and videos (${count})`],
  add: ['补充描述', 'Add to it'],
  addFirst: ['添加图片或视频', 'Add pictures or a video'],
  choosePictures: ['选择照片', 'Choose pictures'],
  fromAlbumPictures: ['从相册选图片', 'From your album'],
  chooseVideo: ['选择视频', 'Choose a video'],
  fromAlbumVideo: ['从相册选视频', 'From your album'],
  takePicture: ['拍照片', 'Take a picture'],
  withCameraPicture: ['用相机拍照', 'With the camera'],
  takeVideo: ['录视频', 'Record a video'],
  withCameraVideo: ['用相机录视频', 'With the camera'],
  topic: ['选话题', 'Topic'],
  team: ['绑定群聊', 'Share with a group'],
  friends: ['好友', 'Mention friends'],
  whoSees: ['谁可以看到', 'Who can see it'],
  SQUARE: ['推荐展示', 'Everybody'],
  HOMEPAGE: ['只在主页展示', 'Only on my page'],
  SECRET: ['不公开', 'Only me'],
  community: ['社区规范', 'Community rules'],
  communityAbout: ['发布数量与评论频率说明', 'How much can be posted, and what'],
  rulesTitle: ['发布须知', 'Before you publish'],
  confirm: ['确认发表', 'Publish'],
})

/** Heading and text of each rule. */
export const communityRules: readonly (readonly [Text, Text])[] = [
  [
    ['发布额度', 'How many posts'],
    ['发布条数与频率随注册时长和会员等级调整，以页面实际显示为准', 'That depends on how long you have been here and on your membership'],
  ],
  [
    ['内容要求', 'What belongs here'],
    ['请勿发布违法违规内容及不良信息', 'Nothing that is against the law, and nothing harmful'],
  ],
  [
    ['留联系方式引流', 'Ways to reach people'],
    ['请勿发布手机号、微信号、QQ 号等联系方式', 'No phone numbers or accounts elsewhere'],
  ],
  [
    ['广告与垃圾推广', 'Adverts'],
    ['请勿发布广告、垃圾信息', 'No adverts and no spam'],
  ],
  [
    ['违规处理', 'What follows otherwise'],
    ['视情节轻重，将采取封号、禁言、限制发表等处理', 'The right to post, to write, or the whole account can be taken away'],
  ],
]
