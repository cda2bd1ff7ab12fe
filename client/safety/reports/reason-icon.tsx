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

const looks: Partial<Record<string, readonly [LucideIcon, colour: string]>> = {
  spam: [Megaphone, '#b45309'],
  fraud: [HandCoins, 'var(--brand-deep)'],
  harassment: [MessageCircleWarning, 'var(--brand-deep)'],
  pornography: [EyeOff, '#9333ea'],
  violence: [Flame, 'var(--danger)'],
  rumor: [Newspaper, '#b45309'],
  politics: [Scale, '#4f46e5'],
  infringement: [Copyright, '#0e7490'],
  impersonation: [VenetianMask, 'var(--brand-deep)'],
}

/** Reasons that the operator has added later have a default icon. */
const lookOf = (type: string) => looks[type] ?? ([CircleEllipsis, 'var(--text-2)'] as const)

export const reasonColour = (type: string): string => lookOf(type)[1]

export function ReasonIcon({ type, color }: { type: string; color?: string }) {
  const [Icon] = lookOf(type)
  return <Icon color={color} />
}
