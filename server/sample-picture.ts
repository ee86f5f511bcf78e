/** A drawn landscape, for sample records with pictures. */
import { crc32, deflateSync } from "node:zlib";

const [width, height] = [640, 360];
const colours = { sky: [255, 232, 216], farHill: [255, 179, 122], nearHill: [255, 138, 60] };

/**
 * Tests the near hill first, because it covers the far one where both apply. y grows downwards, so
 * a point belongs to a hill if its y is greater than the curve's. At x = 0 both sines are 0: y up
 * to 180 is sky, 181 to 250 far hill, and from 251 near hill.
 */
function colourAt(x: number, y: number): number[] {
  const isOnHill = (top: number, size: number, length: number) => y > top + size * Math.sin(x / length);
  if (isOnHill(250, 30, 90)) return colours.nearHill;
  return isOnHill(180, 40, 60) ? colours.farHill : colours.sky;
}

function makePngChunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type), data]);
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(data.length);
  // The checksum covers type and data, but the length above counts the data alone.
  sum.writeUInt32BE(crc32(body));
  return Buffer.concat([length, body, sum]);
}

function drawPng(): Buffer {
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, 2], 8); // 8 bits per channel, RGB
  // Each line starts with a filter byte, which stays 0 (no filter): 1 + 3 * 640 = 1921 bytes.
  const bytesPerLine = 1 + 3 * width;
  const pixels = Buffer.alloc(bytesPerLine * height);
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) pixels.set(colourAt(x, y), y * bytesPerLine + 1 + 3 * x);
  }
  const pngSignature = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);
  return Buffer.concat([
    pngSignature,
    makePngChunk("IHDR", header),
    makePngChunk("IDAT", deflateSync(pixels)),
    makePngChunk("IEND", Buffer.alloc(0)),
  ]);
}

let cachedPicture: Buffer | undefined;
/** Returns a PNG of 640 x 360 pixels. */
export function getSamplePicture(): Buffer {
  cachedPicture ??= drawPng();
  return cachedPicture;
}
