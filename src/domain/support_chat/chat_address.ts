import { AppLogger } from '../../diagnostics/app_logger'
import { settings } from '../../kernel/settings'
import type { SocketAddress } from '../../platform/text_sockets'
import type { SessionUseCase } from '../session/session_use_case'
import type { TokenStorageUseCase } from '../session/token_storage_use_case'

const tokenIsOldMs = 60_000

export interface TokenParts {
  readonly tokens: Pick<TokenStorageUseCase, 'getExpiration'>
  readonly session: Pick<SessionUseCase, 'accessToken' | 'renew'>
}

interface LineWanted {
  /** The service greets only who is new. */
  readonly isRestored: boolean
  readonly isTokenRefused: boolean
}

/** Where the chat's line leads, with a token that will be let in. */
export async function findChatAddress(parts: TokenParts, line: LineWanted): Promise<SocketAddress> {
  const token = await findToken(parts, line.isTokenRefused)
  const url = `${settings.supportChatUrl.replace(/^http/, 'ws')}/api/v4/ws/chat`
  return {
    url: line.isRestored ? `${url}?restore=true` : url,
    headers: { Authorization: `Bearer ${token}`, 'X-API-Key': settings.supportChatKey },
    protocols: ['support-chat.v4', `bearer.${toWord(token)}`, `key.${toWord(settings.supportChatKey)}`],
  }
}

async function findToken({ session, tokens }: TokenParts, isRefused: boolean): Promise<string> {
  const expiration = (await tokens.getExpiration()) ?? Number.POSITIVE_INFINITY
  if (isRefused || expiration - Date.now() < tokenIsOldMs) {
    await session.renew().catch(error => AppLogger.i(`The chat goes on with an old token: ${error}`))
  }
  return session.accessToken ?? ''
}

/** Subprotocols may hold few signs besides letters. */
const toWord = (text: string) => btoa(text).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')
