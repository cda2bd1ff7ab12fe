const secret = /password|verifyCode|token|^key$|accessKey|ticket|idCard|realName$|signature$|uploadUrl/i

/** Returns a copy for the log, with all secrets replaced by "***". */
export function maskSecrets(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(maskSecrets)
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([key, inner]) => [key, secret.test(key) ? '***' : maskSecrets(inner)]))
}
