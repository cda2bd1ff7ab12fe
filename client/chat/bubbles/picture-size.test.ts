import { expect, test } from 'vitest'
import { imageThumbnailUrl, pictureSize } from './picture-size.ts'

test.each([
  [
    { width: 3000, height: 4000 },
    { width: 180, height: 240 },
  ],
  [
    { width: 4000, height: 3000 },
    { width: 200, height: 150 },
  ],
  [
    { width: 100, height: 100 },
    { width: 100, height: 100 },
  ],
  [
    { width: 1000, height: 20000 },
    { width: 96, height: 240 },
  ],
  [
    { width: 9000, height: 1000 },
    { width: 200, height: 80 },
  ],
  [
    { width: 10, height: 10 },
    { width: 72, height: 72 },
  ],
  [{}, { width: 160, height: 160 }],
])('a picture of %j pixels is shown at the size %j', (size, drawn) => expect(pictureSize(size)).toEqual(drawn))

test.each([
  ['/a.jpg', { width: 1000, height: 6000 }, '/a.jpg?thumbnail=192y480&imageView&tostatic=0'],
  ['/a.jpg', { width: 1000, height: 4990 }, '/a.jpg?thumbnail=958x958&imageView&tostatic=0'],
  ['/a.jpg', { width: 6000, height: 1000 }, '/a.jpg?thumbnail=400y160&imageView&tostatic=0'],
  ['/a.jpg', { width: 3000, height: 4000 }, '/a.jpg?thumbnail=480x480&imageView&tostatic=0'],
  ['/a.jpg?b=1', {}, '/a.jpg?b=1&thumbnail=480x480&imageView&tostatic=0'],
  ['', {}, ''],
])('the thumbnail of %s with %j pixels has the URL %s', (url, size, thumbnail) => expect(imageThumbnailUrl(url, size, 2)).toBe(thumbnail))
