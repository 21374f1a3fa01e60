/** The track whose one region is the loop that is being heard. It has no header. */
export const previewTrackId = 'preview-loop-track'
export const previewRegionId = 'preview-loop-region'
