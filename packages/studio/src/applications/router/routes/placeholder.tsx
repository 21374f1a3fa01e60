/** Stands for a screen that is not there yet. */
export const placeholder = async () => {
  const { SetupPage } = await import('../../../experiences/setup/SetupPage.tsx')
  return <SetupPage />
}
