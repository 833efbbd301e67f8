/** Outside programs report a full disk only in their output. */
export const isDiskFull = (output: string): boolean =>
  /No space left on device|Disk quota exceeded|not enough space on the disk/i.test(output)
