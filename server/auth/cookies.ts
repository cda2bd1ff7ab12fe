import type { FastifyReply, FastifyRequest } from 'fastify'

export const readCookie = ({ headers }: FastifyRequest, name: string): string | undefined =>
  headers.cookie
    ?.split('; ')
    .find(text => text.startsWith(`${name}=`))
    ?.slice(name.length + 1)

/** Sets a cookie that scripts cannot read. Requests from other websites do not include it. */
export function setCookie(reply: FastifyReply, name: string, value: string, seconds: number): void {
  reply.header('set-cookie', `${name}=${value}; Path=/api/auth; Max-Age=${seconds}; HttpOnly; SameSite=Strict`)
}
