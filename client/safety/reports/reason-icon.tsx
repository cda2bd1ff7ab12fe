import {
  CircleEllipsis,
  Copyright,
  EyeOff,
  Flame,
  HandCoins,
  type LucideIcon,
  Megaphone,
  MessageCircleWarning,
  Newspaper,
  Scale,
  VenetianMask,
} from 'lucide-react'

const icons: Partial<Record<string, LucideIcon>> = {
  spam: Megaphone,
  fraud: HandCoins,
  harassment: MessageCircleWarning,
  pornography: EyeOff,
  violence: Flame,
  rumor: Newspaper,
  politics: Scale,
  infringement: Copyright,
  impersonation: VenetianMask,
}

/** The operator may write reasons that nobody has drawn an icon for. */
export function ReasonIcon({ type }: { type: string }) {
  const Icon = icons[type] ?? CircleEllipsis
  return <Icon />
}
