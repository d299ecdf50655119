// One figure of the benchmark.

export interface Measurement {
  name: string
  milliseconds?: number
  megabytes?: number
  /** The share of one core's time. */
  percent?: number
  /** The highest allowed value; absent for a figure that is only there for comparison. */
  limit?: number
}
