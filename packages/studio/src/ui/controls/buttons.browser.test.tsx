/*
 * Guards the order of the cascade: a class given to a button from outside must win over the
 * buttons' own styles, even when these enter the page a second time.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { AsyncTextButton } from './AsyncTextButton.tsx'
import { Button } from './Button.tsx'
import buttonStyles from './buttons.module.css?inline'

test('a button looks as where it stands says, also when the styles of buttons come once more with another screen', async () => {
  const screen = await render(
    <>
      <style>{'.here { color: rgb(1, 2, 3); padding: 0 }'}</style>
      <AsyncTextButton className="here" onPress={() => {}}>
        Edit
      </AsyncTextButton>
      <Button primary onPress={() => {}}>
        Save
      </Button>
    </>,
  )
  const look = (name: string) => {
    const { color, padding } = getComputedStyle(screen.getByRole('button', { name }).element())
    return { color, padding }
  }
  const before = [look('Edit'), look('Save')]
  // Edit takes both values from the class, while Save keeps the padding of buttons.
  expect(before).toMatchObject([{ color: 'rgb(1, 2, 3)', padding: '0px' }, { padding: '0px 16px' }])
  // Comes later than the class, so rules of equal weight would now win over it.
  await render(<style>{buttonStyles}</style>)
  expect([look('Edit'), look('Save')]).toEqual(before)
})
