import type { Receiver } from '#common/addresses.ts'

export const receiver: Receiver = {
  receiverName: '安娜',
  receiverMobile: '13800000001',
  province: '浙江省',
  city: '杭州市',
  district: '西湖区',
  detailAddress: '文三路 1 号',
}
