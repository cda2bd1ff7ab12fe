import { ExternalLink } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { openLink } from '#platform/links.ts'
import { IconButton } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { Page } from '#ui/page.tsx'
import css from './website-page.module.css'

const t = texts({ outside: ['在浏览器中打开', 'Open in the browser'] })

/**
 * Shows an external website in a sandbox, where it can neither read the app's data nor open other pages in its place. Its
 * host name is always visible.
 */
export default observer(function WebsitePage({ address, title }: { address: string; title?: string }) {
  const [isLoading, setLoading] = useState(true)
  const { host } = new URL(address)
  return (
    <Page
      title={title || host}
      subtitle={title && host}
      fixed
      actions={
        <IconButton label={t.outside} onTap={() => openLink(address)}>
          <ExternalLink />
        </IconButton>
      }
    >
      {isLoading && <i className={css.loading} />}
      <iframe
        title={title || host}
        className={css.website}
        src={address}
        sandbox="allow-scripts allow-forms allow-popups allow-popups-to-escape-sandbox"
        referrerPolicy="no-referrer"
        onLoad={() => setLoading(false)}
      />
    </Page>
  )
})
