import { defineTexts } from '../../../kernel/texts'

/** For whoever looks for a fault in the chat. */
export const debugTexts = defineTexts({
  panel: 'Chat Debug Panel',
  tabs: { kit: 'UI Kit', data: 'DB Data', socket: 'Socket', network: 'Network' },

  loadHistory: 'Load history from server',
  newSession: 'New session (force close current)',
  refresh: 'Refresh',
  sessions: (count: number) => `Sessions (${count})`,
  noSessions: 'No sessions in DB',
  messages: (count: number) => `Messages (${count})`,
  noMessages: 'No messages in DB',
  failed: 'The data didn’t load',
  active: 'active',
  expired: 'expired',
  session: (id: string, user: string) => `id: ${id}\nuser: ${user}`,
  lastActivity: (time: string) => `last activity: ${time}`,
  message: (sender: string, time: string, session: string) => `${sender} · ${time} · session: ${session}`,
  empty: '(empty)',

  clearLog: 'Clear log',
  noEvents: 'No WS events yet.',
  sent: '→ sent',
  received: '← recv',

  sessionId: 'Session ID',
  token: 'JWT token',
  none: '—',
  copy: (label: string) => `Copy ${label}`,
  copied: (label: string) => `${label} copied`,
  lifetime: 'Session TTL',
  lifetimeActive: (ms: number) => `Active: ${ms}ms`,
  lifetimeDefault: 'Active: default (86400000ms / 24h)',
  lifetimeHint: 'milliseconds · default: 86400000 (24h)',
  lifetimeHintOf: (parts: string) => `milliseconds · = ${parts}`,
  lifetimeNote: 'Takes effect on next session expiry check (app restart or new session).',
  apply: 'Apply',
  reset: 'Reset',
  lifetimeSet: (ms: number) => `Session TTL set: ${ms}ms`,
  lifetimeReset: 'Session TTL reset to default (24h)',
})
