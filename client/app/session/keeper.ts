import { succeeded } from '#common/im/codes.ts'
import { hasFirstScreen } from '#im/first-screen.ts'
import { im } from '#im/sdk/im.ts'
import type { Im, ImResult } from '#im/sdk/types.ts'
import { type Session, type SessionEnd, session } from '#im/session.ts'
import { setSessionToken, setSignOutCallback } from '#net/backend.ts'
import { log, logError } from '#platform/log.ts'
import { pause } from '#platform/pause.ts'
import { type Credentials, clearSavedCredentials, forgetOtherAccounts, readSavedCredentials, saveImCredentials } from './credentials.ts'

interface Pages {
  showMain(): void
  /** Tells the person what ended the session, if one did. */
  showSignIn(after?: SessionEnd): void
}

const logoutWithin = 3000
const reasonWithin = 800

/** Signs in, stays signed in, and signs out. */
export class SessionKeeper {
  /** Set at the start: the pages use this class themselves. */
  pages: Pages = { showMain() {}, showSignIn() {} }
  /** The chat service's own sign-out, which may outlast the change of the page. */
  #leaving: Promise<void> = Promise.resolve()

  constructor(
    private readonly session: Session,
    private readonly service: Pick<Im, 'login' | 'logout'>,
  ) {}

  /** Back into the account of the last time; the network may follow later. */
  async autoSignIn(): Promise<void> {
    const saved = readSavedCredentials()
    if (saved) {
      // Begins first: what the pages ask for waits for it.
      const login = this.service.login(saved.accountId, saved.imToken)
      // What was shown last is there at once, as opening the device's store takes a slow phone a while.
      const isShown = hasFirstScreen(saved.accountId)
      if (isShown) this.completeSignIn(saved)
      const { code, errorDetails } = await login
      if (succeeded(code)) return isShown ? undefined : this.completeSignIn(saved)
      log(`IM 自动登录失败: ${errorDetails ?? code}`)
      if (isShown) return this.end('sessionEnded')
      setSessionToken(undefined)
      clearSavedCredentials()
    }
    this.pages.showSignIn()
  }

  async imLogin({ accountId, imToken }: Credentials): Promise<ImResult> {
    await this.#leaving
    return this.service.login(accountId, imToken)
  }

  /** The last step of every way in. */
  completeSignIn(credentials: Credentials): void {
    forgetOtherAccounts(credentials.accountId)
    saveImCredentials(credentials)
    setSignOutCallback(() => void this.expired())
    this.session.began(credentials.accountId)
    this.pages.showMain()
  }

  /** A refusal does not say what ended the session. When something did just now, the chat service is about to tell. */
  async expired(): Promise<void> {
    await pause(reasonWithin)
    await this.end('sessionEnded')
  }

  /** The sign-in page comes at once: a sign-out never waits for the network. */
  async end(how: SessionEnd): Promise<void> {
    if (!this.session.accountId) return
    log(`[Logout] ${how}`)
    setSignOutCallback(undefined)
    this.pages.showSignIn(how)
    this.session.ended()
    setSessionToken(undefined)
    clearSavedCredentials()
    this.#leaving = this.leaveIm()
    await this.#leaving
  }

  private async leaveIm(): Promise<void> {
    const logout = this.service.logout().catch(error => logError('[Logout] IM 登出失败(忽略): ', error))
    await Promise.race([logout, pause(logoutWithin)])
  }
}
export const keeper = new SessionKeeper(session, im)
