import { version } from '../../package.json'

const [major = 0, minor = 0, patch = 0] = version.split('.').map(Number)

/** The installed build. */
export const appInfo = {
  version,
  /** Rises with every version. */
  buildNumber: major * 10_000 + minor * 100 + patch,
  packageName: 'com.tovrelco.tovlink.web',
} as const
