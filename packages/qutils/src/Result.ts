/**
 * The outcome of an operation for a caller that must branch on it: a `Success` or a `Failure`.
 * @public For callers that go on after a failure.
 */
export abstract class Result<Value> {
  abstract fold<Outcome>(
    onSuccess: (value: Value) => Outcome,
    onFailure: (error: unknown) => Outcome,
  ): Outcome

  map<Next>(change: (value: Value) => Next): Result<Next> {
    return this.fold<Result<Next>>(
      (value) => new Success(change(value)),
      (error) => new Failure(error),
    )
  }

  get valueOrNull(): Value | undefined {
    return this.fold<Value | undefined>(
      (value) => value,
      () => undefined,
    )
  }
}

/** @public As `Result`. */
export class Success<Value> extends Result<Value> {
  readonly value: Value

  constructor(value: Value) {
    super()
    this.value = value
  }

  fold<Outcome>(onSuccess: (value: Value) => Outcome): Outcome {
    return onSuccess(this.value)
  }
}

/** @public As `Result`. */
export class Failure<Value = never> extends Result<Value> {
  readonly error: unknown

  constructor(error: unknown) {
    super()
    this.error = error
  }

  fold<Outcome>(_onSuccess: unknown, onFailure: (error: unknown) => Outcome): Outcome {
    return onFailure(this.error)
  }
}
