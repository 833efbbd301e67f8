// How cues enter and leave in exports. The timings differ a little from those of the player.

/** Pixels that a sliding cue rises. */
export const slideDistance = (frameHeight: number) => Math.max(34, Math.round(0.05 * frameHeight))
