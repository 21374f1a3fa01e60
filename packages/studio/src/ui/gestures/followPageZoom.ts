/** Marks the page while two fingers have enlarged it: they must be able to bring it back, whatever lies under them. */
export function followPageZoom(): void {
  const { documentElement } = document
  visualViewport?.addEventListener('resize', () => {
    documentElement.toggleAttribute('data-enlarged', Number(visualViewport?.scale) > 1)
  })
}
