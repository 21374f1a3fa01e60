/** The names a failure's body may carry, each with the status it is sent with. A failure without a name is the service's own: 500 or 503. */
export const errorStatus = {
  BadRequestException: 400,
  ApiValidationException: 400,
  LoginRequiredException: 401,
  AccessDeniedException: 403,
  NotFoundException: 404,
  ConflictException: 409,
  AlreadyMemberException: 409,
  AlreadyInvitedException: 409,
  AccountMergeException: 409,
  NotYetAvailableException: 202,
} as const

export type ErrorName = keyof typeof errorStatus

export interface ErrorBody {
  readonly name?: ErrorName
  readonly message: string
  /** Messages by field; always there when the name is "ApiValidationException". */
  readonly errors?: Readonly<Record<string, readonly string[]>>
}
