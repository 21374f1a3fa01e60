import { useState } from 'react'
import { t } from '../../i18n/strings.ts'
import { Prompt } from '../../ui/controls/Prompt.tsx'
import { Modal } from '../../ui/modal/Modal.ts'
import { showModal } from '../../ui/modal/showModal.ts'

interface NamePromptProps {
  title: string
  name: string
  /** Answers whether that worked: the prompt stays open otherwise, with what was typed. */
  onConfirm: (name: string) => Promise<boolean>
  onClose: () => void
}

/** What is more than spaces and signs that show nothing. */
const visible = /[^\s\p{C}]/u

function NamePrompt({ title, name, onConfirm, onClose }: NamePromptProps) {
  const [text, setText] = useState(name)
  const confirm = async () => {
    const next = text.trim()
    if (next === name || (await onConfirm(next))) onClose()
  }
  return (
    <Prompt
      title={title}
      value={text}
      onChange={setText}
      onConfirm={visible.test(text) ? confirm : undefined}
      onCancel={onClose}
    />
  )
}

/** Asks for a name, and closes once something has been done with it. */
const askForName = (
  title: string,
  name: string,
  isTablet: boolean,
  onConfirm: NamePromptProps['onConfirm'],
): Promise<void> =>
  showModal(
    Modal.fullscreenForDevice<void>(
      (close) => <NamePrompt title={title} name={name} onConfirm={onConfirm} onClose={close} />,
      isTablet,
    ),
    { dialogConstraints: { minWidth: 600, maxHeight: 200 } },
  )

export const askForFolderName = (isTablet: boolean, onConfirm: NamePromptProps['onConfirm']): Promise<void> =>
  askForName(t.organizer.createFolder, '', isTablet, onConfirm)

export const renameFolder = (
  name: string,
  isTablet: boolean,
  onConfirm: NamePromptProps['onConfirm'],
): Promise<void> => askForName(t.organizer.renameFolder, name, isTablet, onConfirm)

export const renameProject = (
  title: string,
  isTablet: boolean,
  onConfirm: NamePromptProps['onConfirm'],
): Promise<void> => askForName(t.organizer.renameProject, title, isTablet, onConfirm)
