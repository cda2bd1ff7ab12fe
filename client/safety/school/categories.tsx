import { BookOpen, FileLock2, Gavel, Megaphone, ScanSearch, ShieldAlert, UserLock } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { agreementsCategory, type SchoolCategory } from '#common/security-school.ts'
import { openPage } from '#ui/navigation.tsx'
import css from './categories.module.css'
import { schoolCategoryPage } from './pages.ts'

const looks: Record<string, { icon: ReactNode; colour?: string }> = {
  ss_cat_info_protect: { icon: <UserLock /> },
  ss_cat_anti_fraud: { icon: <ShieldAlert />, colour: 'var(--danger)' },
  ss_cat_fraud_cases: { icon: <ScanSearch /> },
  ss_cat_platform_govern: { icon: <Gavel />, colour: '#7e22ce' },
  ss_cat_security_news: { icon: <Megaphone /> },
  [agreementsCategory]: { icon: <FileLock2 />, colour: 'var(--text-2)' },
}

/** Fills two rows. Further categories are not shown. */
const mostCategories = 6

export const Categories = observer(function Categories({ categories }: { categories: readonly SchoolCategory[] }) {
  if (categories.length === 0) return null
  return (
    <div className={css.categories}>
      {categories.slice(0, mostCategories).map(category => {
        const { icon, colour } = looks[category.id] ?? { icon: <BookOpen /> }
        return (
          <button type="button" key={category.id} onClick={() => void openPage(schoolCategoryPage, category)}>
            <span style={{ color: colour }}>{icon}</span>
            {category.name}
          </button>
        )
      })}
    </div>
  )
})
