import { definePage } from '#ui/navigation.tsx'

export const tasksPage = definePage('tasks', () => import(`./tasks-page.tsx`))
export const taskCardPage = definePage('task-card', () => import(`./task-card-page.tsx`))
