/** The track whose one region is the loop that is being heard. It has no header. */
export const previewTrackId = 'preview-loop-track'
export const previewRegionId = 'preview-loop-region'

/** Whether a track is part of the song. */
export const isOfSong = ({ id }: { readonly id: string }): boolean => id !== previewTrackId
