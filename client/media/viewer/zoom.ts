export interface Point {
  x: number
  y: number
}
export interface Size {
  width: number
  height: number
}
/** How a picture lies in the view: its size against fitting in whole, and the way of its middle from that of the view. */
export interface Place extends Point {
  scale: number
}

export const wholePicture: Place = { scale: 1, x: 0, y: 0 }
const mostScale = 6

/** The largest size at which all of the picture is seen. */
export function fitInto(view: Size, picture: Size): Size {
  const scale = Math.min(view.width / picture.width, view.height / picture.height)
  return { width: picture.width * scale, height: picture.height * scale }
}

/** What a double tap zooms to: at least double, and long pictures to the full width, where they can be read. */
export function closeUpScale(view: Size, fitted: Size): number {
  return Math.min(mostScale, Math.max(2, view.width / fitted.width))
}

/** Zooms, while what lies under the point stays there. */
export function zoomAt(place: Place, point: Point, scale: number): Place {
  const ratio = scale / place.scale
  return { scale, x: point.x - (point.x - place.x) * ratio, y: point.y - (point.y - place.y) * ratio }
}

/** The nearest place without a gap beside a picture that is larger than the view. */
export function settle(place: Place, view: Size, fitted: Size): Place {
  if (place.scale <= 1) return wholePicture
  const scale = Math.min(mostScale, place.scale)
  const { x, y } = scale === place.scale ? place : zoomAt(place, { x: 0, y: 0 }, scale)
  const hold = (way: number, size: number, room: number) => {
    const free = Math.max(0, (size * scale - room) / 2)
    return Math.min(free, Math.max(-free, way))
  }
  return { scale, x: hold(x, fitted.width, view.width), y: hold(y, fitted.height, view.height) }
}
