export function MineTab() {
  return null
}
