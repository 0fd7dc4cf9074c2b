import { AppLogger } from '../../diagnostics/app_logger'
import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import type { WebSocketAddress } from '../../platform/web_socket_factory'
import type { SessionTokenUseCase } from '../session/session_token_use_case'
import type { TokenStorageUseCase } from '../session/token_storage_use_case'

const renewBeforeMs = 60_000

export interface ChatAuthenticationDependencies {
  readonly tokens: Pick<TokenStorageUseCase, 'getExpiration'>
  readonly session: Pick<SessionTokenUseCase, 'accessToken' | 'renew'>
}

interface ConnectionOptions {
  /** Whether the service already knows this chat session. The service greets the user only in a new session. */
  readonly isRestored: boolean
  readonly isTokenRefused: boolean
}

/**
 * The URL, headers and subprotocols of the chat's socket. Renews the access token if it was refused or is about to
 * expire.
 */
export async function getChatSocketAddress(
  services: ChatAuthenticationDependencies,
  options: ConnectionOptions,
): Promise<WebSocketAddress> {
  const token = await findToken(services, options.isTokenRefused)
  const url = `${appBuildTimeSettings.supportChatUrl.replace(/^http/, 'ws')}/api/v4/ws/chat`
  return {
    url: options.isRestored ? `${url}?restore=true` : url,
    headers: { Authorization: `Bearer ${token}`, 'X-API-Key': appBuildTimeSettings.supportChatKey },
    protocols: [
      'support-chat.v4',
      `bearer.${toBase64Url(token)}`,
      `key.${toBase64Url(appBuildTimeSettings.supportChatKey)}`,
    ],
  }
}

async function findToken({ session, tokens }: ChatAuthenticationDependencies, isRefused: boolean): Promise<string> {
  const expiration = (await tokens.getExpiration()) ?? Number.POSITIVE_INFINITY
  if (isRefused || expiration - Date.now() < renewBeforeMs) {
    await session.renew().catch(error => AppLogger.i(`Failed to renew the chat’s token: ${error}`))
  }
  return session.accessToken ?? ''
}

/**
 * Encodes text as base64url, so that it can be sent as a WebSocket subprotocol, which may only contain few special
 * characters.
 */
const toBase64Url = (text: string) => btoa(text).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')
