// One figure of the benchmark.

export interface Measurement {
  name: string
  milliseconds?: number
  megabytes?: number
  /** Of one core's time. */
  percent?: number
  /** What it must not exceed; absent for a figure that is only there to compare with. */
  limit?: number
}
