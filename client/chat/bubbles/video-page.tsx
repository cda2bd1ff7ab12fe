import { Page } from '#ui/page.tsx'
import css from './media.module.css'

export default function VideoPage({ address }: { address: string }) {
  return (
    <Page fixed>
      <div className={css.player}>
        {/* biome-ignore lint/a11y/useMediaCaption: people's own videos have no captions */}
        <video src={address} controls autoPlay playsInline />
      </div>
    </Page>
  )
}
