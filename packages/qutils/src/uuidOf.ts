import { v5, validate, version } from 'uuid'

const namespace = '6f0bf9fa-df23-4346-8b14-6527a3779735'

/** The UUID that a text has on every device. Others are random. */
export const uuidOf = (text: string): string => v5(text, namespace)

/** Whether it may be one of these, by its version. */
export const isUuidOfText = (id: string): boolean => validate(id) && version(id) === 5
