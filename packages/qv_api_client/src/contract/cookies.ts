/** HttpOnly; the service finds the session by it. */
export const sessionCookie = 'jb_SESSION'
/** Readable by scripts and without a secret: "userId=17" while a user is signed in. */
export const signedInCookie = 'jb_SIGNED_IN'
