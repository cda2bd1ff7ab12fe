import WebSocket from 'ws'
import { ImClient } from '#client/im/sdk/client.ts'
import { openDatabase } from '#client/im/sdk/store/open-database.ts'
import type { ImResult, Message } from '#client/im/sdk/types.ts'
import { conversationIdOf } from '#common/im/ids.ts'
import type { TestAccount, TestServer } from '#server/testing.ts'

/** The connection between an app and the server. Tests can cut it. */
class TestConnection {
  private readonly sockets = new Set<WebSocket>()
  private isCut = false

  connect(address: string): WebSocket {
    const socket = new WebSocket(address)
    this.sockets.add(socket)
    socket.on('error', () => {})
    if (this.isCut) socket.terminate()
    return socket
  }

  cut(): void {
    this.isCut = true
    for (const socket of this.sockets) socket.terminate()
    this.sockets.clear()
  }

  restore(): void {
    this.isCut = false
  }

  /** The app receives nothing more until `resume`. */
  pause(): void {
    for (const socket of this.sockets) socket.pause()
  }

  resume(): void {
    for (const socket of this.sockets) socket.resume()
  }
}

let phones = 0

/** A phone with its own database. Tests can cut its network, kill the app, and open it again. */
export class TestPhone {
  client!: ImClient
  connection!: TestConnection
  receivedTexts: string[] = []
  private readonly name = `phone ${++phones}`

  constructor(
    readonly account: TestAccount,
    /** A function, since a restarted server has another address. */
    private readonly server: () => TestServer,
  ) {}

  /** Opens the app. A second call without `kill` opens another tab. */
  async open({ isOffline = false } = {}): Promise<this> {
    const connection = new TestConnection()
    this.connection = connection
    if (isOffline) connection.cut()
    this.client = new ImClient({
      openSocket: () => {
        const address = this.server().server.http.server.address()
        return connection.connect(`ws://127.0.0.1:${typeof address === 'object' ? (address?.port ?? 1) : 1}/im`) as never
      },
      openDatabase: account => openDatabase(`${this.name} ${account}`),
      upload: async file => ({ url: `/files/message/202603/${await file.text()}.png` }),
    })
    this.client.on('onReceiveMessages', ({ messages }) => this.receivedTexts.push(...messages.map(message => message.text)))
    const { code } = await this.client.login(this.account.id, this.account.imToken)
    if (code !== 0) throw new Error(`login: ${code}`)
    return this
  }

  kill(): void {
    this.connection.cut()
  }

  restore(): void {
    this.connection.restore()
    this.client.wake()
  }

  chatWith(peer: TestPhone): string {
    return conversationIdOf(this.account.id, 1, peer.account.id)
  }

  sendText(peer: TestPhone, text: string): Promise<ImResult<Message>> {
    return this.client.sendMessage(this.client.createTextMessage(text), this.chatWith(peer))
  }

  /** Loads the whole chat, page by page. */
  async loadHistory(peer: TestPhone): Promise<Message[]> {
    const all: Message[] = []
    for (;;) {
      const { data = [] } = await this.client.getMessagePage({
        conversationId: this.chatWith(peer),
        anchorTime: all[0]?.createTime,
        direction: 'older',
        limit: 20,
      })
      if (data.length === 0) return all
      all.unshift(...data)
    }
  }
}
