/** Lets the user choose a file of the device; none when they change their mind. Works only soon after a touch. */
export function pickFile(extensions: readonly string[]): Promise<File | undefined> {
  const input = document.createElement('input')
  input.type = 'file'
  // Phones know some kinds of audio only by their common name.
  input.accept = ['audio/*', ...extensions].join()
  // Safari may forget one that lies nowhere, and what it has to tell, while the user still looks for the file.
  input.hidden = true
  document.body.append(input)
  return new Promise<File | undefined>((resolve) => {
    input.addEventListener('change', () => resolve(input.files?.[0]))
    input.addEventListener('cancel', () => resolve(undefined))
    input.click()
  }).finally(() => input.remove())
}
