// The app's own script takes this sentence away at once, unless the browser is too old to read it.
const sentence = document.getElementById('too-old')
if (sentence) {
  sentence.hidden = false
  const frame = document.getElementById('first-picture')
  if (frame) frame.remove()
}
