/** Lets the user choose a file of the device; none when they change their mind. Works only soon after a touch. */
export function pickFile(extensions: readonly string[]): Promise<File | undefined> {
  const input = document.createElement('input')
  input.type = 'file'
  // Phones know some kinds of audio only by their common name.
  input.accept = ['audio/*', ...extensions].join()
  return new Promise((resolve) => {
    input.addEventListener('change', () => resolve(input.files?.[0]))
    input.addEventListener('cancel', () => resolve(undefined))
    input.click()
  })
}
