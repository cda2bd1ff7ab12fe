import type { Text } from './text.ts'

/** The look of a person's messages, for everybody in the chat. */
export interface BubbleStyle {
  /** Stored as `bubbleStyle` in the profile, and as `senderBubble` in each message. */
  id: string
  name: Text
  type: 'solid' | 'arrow' | 'wave'
  selfBgColor: string
  receiveBgColor: string
  /** Text colour in the sender's own view. Other people see dark text. */
  textColor: string
  /** Pixels. The corner beside the sender's avatar gets half of this radius. */
  borderRadius: number
  isVipOnly: boolean
}

const white = '#ffffff'

function forVip(
  id: string,
  name: Text,
  selfBgColor: string,
  receiveBgColor: string,
  borderRadius: number,
  type: BubbleStyle['type'] = 'solid',
): BubbleStyle {
  return { id, name, type, selfBgColor, receiveBgColor, textColor: white, borderRadius, isVipOnly: true }
}

const defaultStyle: BubbleStyle = {
  id: 'default',
  name: ['默认', 'Default'],
  type: 'solid',
  selfBgColor: '#dbeafe',
  receiveBgColor: white,
  textColor: '#1e293b',
  borderRadius: 18,
  isVipOnly: false,
}

export const bubbleStyles: readonly BubbleStyle[] = [
  defaultStyle,
  { ...defaultStyle, id: 'round', name: ['圆润', 'Round'], selfBgColor: '#2563eb', textColor: white, borderRadius: 16 },
  forVip('deep_blue', ['星辰蓝', 'Starry blue'], '#0a2e5c', '#ebf2fc', 14),
  forVip('sky_blue', ['极夜', 'Polar night'], '#03224c', '#e8f0fb', 16),
  forVip('dark_purple', ['皇室紫', 'Royal purple'], '#2e0080', '#f2eaff', 14),
  forVip('star_purple', ['星云', 'Nebula'], '#1e0b4b', '#ede8ff', 18),
  forVip('pink', ['胭脂', 'Rouge'], '#8c1a3e', '#fff0f5', 16),
  forVip('cherry_pink', ['玫瑰金', 'Rose gold'], '#8b3a5a', '#fff5f9', 20),
  forVip('warm_orange', ['琥珀', 'Amber'], '#7a3800', '#fff4e6', 14),
  forVip('sunset_red', ['红玛瑙', 'Red agate'], '#7a1a1a', '#fff2f2', 12),
  forVip('forest_green', ['墨玉', 'Dark jade'], '#0b3a29', '#e8f6f0', 16),
  forVip('mint_green', ['翡翠', 'Jade'], '#004d3a', '#e5f7f1', 18),
  forVip('olive', ['青苔', 'Moss'], '#2e3d10', '#f1f4e6', 12),
  forVip('black_gold', ['墨金', 'Ink gold'], '#1a1e2e', '#f0f1f8', 10),
  forVip('graphite', ['深钢', 'Steel'], '#1a2a3a', '#eef2f7', 10),
  forVip('titanium', ['铂金', 'Platinum'], '#2a2f3a', '#f4f5f8', 8),
  forVip('candy', ['紫藤', 'Wisteria'], '#5c1fa8', '#f5eeff', 22),
  forVip('minimal_white', ['极简黑', 'Plain black'], '#1e1e1e', '#f5f5f5', 6),
  forVip('arrow', ['星海对话', 'Sea of stars'], '#002855', '#e8f0ff', 14, 'arrow'),
  forVip('arrow_purple', ['紫藤对话', 'Wisteria talk'], '#3a0068', '#f4eaff', 14, 'arrow'),
  forVip('arrow_pink', ['胭脂对话', 'Rouge talk'], '#72143a', '#fff0f7', 14, 'arrow'),
  forVip('vintage_brown', ['棕金', 'Brown gold'], '#4a2800', '#fff5e6', 12),
  forVip('morandi', ['莫奈', 'Monet'], '#5a6879', '#f1f4f8', 14),
  forVip('teal', ['青松', 'Pine'], '#0a4050', '#e5f2f8', 16),
  forVip('amber', ['蜂蜜', 'Honey'], '#6a3c00', '#fff7e6', 12),
  forVip('indigo', ['青金石', 'Lapis'], '#0f1e70', '#e8eaff', 18),
  forVip('wave_blue', ['深海波纹', 'Deep sea'], '#002855', '#e0ebf8', 14, 'wave'),
  forVip('wave_purple', ['星云波纹', 'Nebula waves'], '#2a0060', '#eee5ff', 14, 'wave'),
  forVip('wave_pink', ['胭脂波纹', 'Rouge waves'], '#6a0030', '#ffe5f2', 14, 'wave'),
  forVip('wave_green', ['翠涧波纹', 'Green brook'], '#003020', '#e0f5ec', 14, 'wave'),
  forVip('wave_orange', ['黄昏波纹', 'Dusk waves'], '#5a2000', '#fff0e5', 14, 'wave'),
  forVip('wave_red', ['玛瑙波纹', 'Agate waves'], '#5a0000', '#ffe5e5', 14, 'wave'),
]

/** Returns the default for unknown ids, such as styles of a newer app version. */
export const findBubbleStyle = (id: unknown): BubbleStyle => bubbleStyles.find(style => style.id === id) ?? defaultStyle
