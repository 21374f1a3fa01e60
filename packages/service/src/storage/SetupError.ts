/** Something that the person who starts the service has to put right; its message says what. */
export class SetupError extends Error {}
