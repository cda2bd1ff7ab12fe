import 'fake-indexeddb/auto'

/** Node has no phone around it, or one that speaks the machine's language. */
Object.defineProperty(globalThis, 'navigator', { value: { language: 'zh-CN' }, configurable: true, writable: true })
