import css from './html-frame.module.css'
import { language } from './language.ts'

const head = `<head>
<meta charset="utf-8">
<meta name="color-scheme" content="only light">
<meta http-equiv="content-security-policy" content="frame-src 'none'">
<meta name="viewport" content="width=device-width, initial-scale=1.0, maximum-scale=1.0, user-scalable=no">
<base target="_blank">
<style>
* { -webkit-text-size-adjust: none; -webkit-touch-callout: none; -webkit-user-select: none; user-select: none; }
html, body { margin: 0; padding: 0; overflow-x: hidden; max-width: 100vw; }
body {
  padding: 20px 16px 40px;
  font-family: -apple-system, BlinkMacSystemFont, 'Segoe UI', Roboto, sans-serif;
  font-size: 0.9375rem;
  color: #333;
  line-height: 1.8;
  background: #fff;
  word-wrap: break-word;
  overflow-wrap: break-word;
}
h1 { font-size: 1.25rem; font-weight: 700; color: #1a1a1a; margin: 0 0 8px; }
h2 { font-size: 1rem; font-weight: 600; color: #1a1a1a; margin: 24px 0 8px; }
.meta { font-size: 0.8125rem; color: #757575; margin-bottom: 16px; }
.divider { border: none; border-top: 1px solid #eee; margin: 0 0 16px; }
p { margin: 0 0 12px; word-wrap: break-word; }
ul, ol { margin: 0 0 12px; padding-left: 20px; }
li { margin-bottom: 6px; }
a { color: #2563eb; }
img { max-width: 100%; height: auto; border-radius: 8px; }
/* Less space around text that is part of a page. */
.part { padding: 4px 16px 20px; }
.part > :first-child { margin-top: 0; }
.part > :last-child { margin-bottom: 0; }
</style>
</head>
`

interface HtmlFrameProps {
  title: string
  /** True: as high as its content, and scrolls with the page. False: fills the page, and scrolls by itself. */
  whole?: boolean
  children: string
}

/** Shows HTML from the server in an iframe that runs no scripts. Links open in a new tab. */
export function HtmlFrame({ title, whole, children }: HtmlFrameProps) {
  return (
    <iframe
      title={title}
      className={css.frame}
      onLoad={({ currentTarget: frame }) => {
        const fit = () => Object.assign(frame.style, { height: `${frame.contentDocument?.body.offsetHeight}px` })
        // Runs again when the width changes, as when the phone is turned.
        if (whole) new ResizeObserver(fit).observe(frame)
      }}
      // `allow-same-origin` lets the app measure the content. It is safe, because scripts are disabled.
      sandbox={`allow-popups allow-popups-to-escape-sandbox${whole ? ' allow-same-origin' : ''}`}
      referrerPolicy="no-referrer"
      // `lang` helps the browser choose the right font for Chinese characters.
      srcDoc={`<!doctype html>\n<html lang="${language.current}">\n${head}<body${whole ? ' class="part"' : ''}>\n${children}\n</body>\n</html>\n`}
    />
  )
}
