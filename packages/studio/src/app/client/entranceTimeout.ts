/** In milliseconds. Nobody gets in without some answers: a service that is slow must still get through. */
export const entranceTimeout = 30_000
