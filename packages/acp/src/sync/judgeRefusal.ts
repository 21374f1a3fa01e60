import {
  AccessDeniedException,
  ApiException,
  ApiValidationException,
  BadRequestException,
  ConflictException,
  NotFoundException,
} from '@quavella/qapirequest/ApiException'

export type Verdict = 'later' | 'never' | 'gone'

/**
 * Whether edits that were not taken may be taken later, never, or have lost their project. They wait for all that
 * somebody may set right: a new log-in, room that is made. Of what is "denied" only `Membership` can tell.
 */
export function judgeRefusal(error: unknown): Verdict | 'denied' {
  // The service names its errors. An answer that does not may come from anything on the way to it.
  if (!(error instanceof ApiException) || error.call) return 'later'
  if (error instanceof NotFoundException) return 'gone'
  if (error instanceof AccessDeniedException) return 'denied'
  const isFinal = [BadRequestException, ApiValidationException, ConflictException].some(
    (type) => error instanceof type,
  )
  return isFinal ? 'never' : 'later'
}
