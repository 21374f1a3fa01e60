import {
  ApiException,
  ApiValidationException,
  BadRequestException,
  ConflictException,
  NotFoundException,
} from '@quavella/qapirequest/ApiException'

/**
 * Whether edits that were not taken may be taken later, never, or have lost their project. They wait for all that
 * somebody may set right: a new log-in, a membership that is given back, room that is made.
 */
export function judgeRefusal(error: unknown): 'later' | 'never' | 'deleted' {
  // The service names its errors. An answer that does not may come from anything on the way to it.
  if (!(error instanceof ApiException) || error.call) return 'later'
  if (error instanceof NotFoundException) return 'deleted'
  const isFinal = [BadRequestException, ApiValidationException, ConflictException].some(
    (type) => error instanceof type,
  )
  return isFinal ? 'never' : 'later'
}
