/** iPhones have the Navigation API since iOS 26.2. Only older browsers load what stands in for it. */
export async function ensureNavigation(page: Window): Promise<void> {
  if ('navigation' in page) return
  const { provideNavigation } = await import('./provideNavigation.ts')
  provideNavigation(page)
}
