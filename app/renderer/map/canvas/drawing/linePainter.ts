// Paints the lines of the map on a 2D canvas. As SVG elements under a mask, they took seconds a frame in a large wiki.

import type { Size } from '../../mapBoxes.ts'
import { prefersReducedMotion } from '../model/camera.ts'
import { FLASH_MS } from '../model/mapController.ts'
import { easeOut, type View } from '../model/view.ts'
import type { MapGrey } from './glyphs.ts'
import type { LineDrawing, Stroke } from './picture.ts'

/** The same time as the nodes take to dim, in map.css. */
const FADE_MS = 120
const FLASH_WIDTH = 2

export interface LineFrame {
  drawing: LineDrawing
  view: View
  size: Size
  /**
   * Compared by identity: a flash starts when a new set that is not empty arrives, not when ids
   * are added to the old one.
   */
  flashing: ReadonlySet<string>
  /** When this changes, the lines fade to their new opacity. */
  mood: unknown
}

/**
 * `show` takes a new frame and paints it at once; `paint` then repeats itself until the fade and
 * the flash are over. Both share the variables below.
 */
export function createLinePainter(context: CanvasRenderingContext2D) {
  const { canvas } = context
  const colours = new Map<MapGrey, string>()
  let shown: LineFrame | null = null
  // The start at minus infinity makes the fade count as over before any has begun.
  let fade = { from: new Map<string | undefined, number>(), startedAt: Number.NEGATIVE_INFINITY }
  let flashStartedAt = Number.NEGATIVE_INFINITY
  let nextFrame = 0

  function show(frame: LineFrame): void {
    const now = performance.now()
    // The first frame has nothing to fade from. Strokes without an id are left out, as they would
    // share one entry.
    if (shown && frame.mood !== shown.mood && !prefersReducedMotion()) {
      const strokes = [...shown.drawing.lines, ...shown.drawing.stems].filter(({ id }) => id !== undefined)
      // `opacityAt` still reads the old fade here, so a fade that is interrupted continues from
      // the opacity on screen.
      fade = { from: new Map(strokes.map((stroke) => [stroke.id, opacityAt(now, stroke)])), startedAt: now }
    }
    if (frame.flashing !== shown?.flashing && frame.flashing.size > 0) flashStartedAt = now
    shown = frame
    paint(frame)
  }

  function opacityAt(now: number, { id, opacity }: Stroke): number {
    const done = easeOut((now - fade.startedAt) / FADE_MS)
    // Halfway from 1 to 0.2 gives 0.1 + 0.5 = 0.6. A stroke that was not there before has no start
    // value and keeps its own opacity.
    return done === 1 ? opacity : opacity * done + (fade.from.get(id) ?? opacity) * (1 - done)
  }

  function paint(frame: LineFrame): void {
    const { drawing, view, size, flashing } = frame
    const now = performance.now()
    begin(view, size)
    for (const line of drawing.lines) draw(line, opacityAt(now, line), view)

    const flash = prefersReducedMotion() ? 1 : 1 - easeOut((now - flashStartedAt) / FLASH_MS)
    const flashed = flashing.size > 0 ? drawing.lines.filter(({ id = '' }) => flashing.has(id)) : []
    for (const line of flashed) draw({ ...line, grey: 900, width: FLASH_WIDTH }, flash, view)

    // Erasing removes as much as the fill is opaque, so the alpha left by the last line must be
    // set back to 1, or traces of the lines would remain.
    context.globalAlpha = 1
    context.globalCompositeOperation = 'destination-out'
    for (const { x, y, width, height, rx } of drawing.clearings) {
      context.beginPath()
      context.roundRect(x, y, width, height, rx)
      context.fill()
    }
    for (const corners of drawing.wedges) {
      context.beginPath()
      for (const { x, y } of corners) context.lineTo(x, y)
      context.fill()
    }
    // Stems come after the erasing, which would otherwise cut them away.
    context.globalCompositeOperation = 'source-over'
    for (const stem of drawing.stems) draw(stem, opacityAt(now, stem), view)

    // A call of `show` can arrive while a frame is pending; without this, two loops would run, one
    // with the old frame.
    stop()
    const isChanging = now < fade.startedAt + FADE_MS || (flashed.length > 0 && now < flashStartedAt + FLASH_MS)
    if (isChanging) nextFrame = requestAnimationFrame(() => paint(frame))
  }

  function begin({ scale, x, y }: View, size: Size): void {
    const density = devicePixelRatio
    const [width, height] = [Math.round(size.width * density), Math.round(size.height * density)]
    // Setting the size clears the canvas and allocates it again even if the value is the same, so
    // it is set only on a change.
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height })
    context.reset()
    // Maps units to device pixels: at a density of 2, a scale of 0.5 and an x of 20, the point 100
    // lands at 140, which is 70 in CSS pixels, as in `sheetStyle`.
    context.setTransform(scale * density, 0, 0, scale * density, x * density, y * density)
  }

  /** A line gets thinner when the map is zoomed out, but never thicker when it is zoomed in. */
  function draw({ from, to, grey, width }: Stroke, opacity: number, { scale }: View): void {
    context.globalAlpha = opacity
    context.strokeStyle = colourOf(grey)
    // The transform multiplies this by the scale: a width of 1 appears as 0.5 pixels at a scale of
    // 0.5, and as 1 pixel at 2.
    context.lineWidth = width / Math.max(1, scale)
    context.beginPath()
    context.moveTo(from.x, from.y)
    context.lineTo(to.x, to.y)
    context.stroke()
  }

  /** Reads the colour's custom property, which a canvas cannot use directly. */
  function colourOf(grey: MapGrey): string {
    const colour = colours.get(grey) ?? getComputedStyle(canvas).getPropertyValue(`--map-${grey}`)
    colours.set(grey, colour)
    return colour
  }

  function stop(): void {
    cancelAnimationFrame(nextFrame)
  }

  return { show, stop }
}
