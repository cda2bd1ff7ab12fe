import type { BarcodeDetector } from 'barcode-detector/ponyfill'

/** Finds codes in a picture, or in what a video shows right now. */
type CodeReader = Pick<BarcodeDetector, 'detect'>

let reader: Promise<CodeReader> | undefined

/** The text of the first code; nothing without one. Throws when the picture cannot be read. */
export async function readCode(picture: Blob | HTMLVideoElement): Promise<string | undefined> {
  reader ??= findReader().catch(error => {
    reader = undefined
    throw error
  })
  const codes = await (await reader).detect(picture)
  return codes.find(({ rawValue }) => rawValue)?.rawValue
}

/** That of the phone is the quickest. Many browsers have none, or one that knows no formats. */
async function findReader(): Promise<CodeReader> {
  const formats = ['qr_code'] as const
  const { BarcodeDetector: Own } = globalThis as { BarcodeDetector?: typeof BarcodeDetector }
  if ((await Own?.getSupportedFormats())?.includes('qr_code')) return new (Own as typeof BarcodeDetector)({ formats: [...formats] })
  const [other, { default: program }] = await Promise.all([
    import('barcode-detector/ponyfill'),
    // Comes from our own server, together with the package that runs it.
    import('zxing-wasm/reader/zxing_reader.wasm?url'),
  ])
  other.prepareZXingModule({ overrides: { locateFile: () => program } })
  return new other.BarcodeDetector({ formats: [...formats] })
}
