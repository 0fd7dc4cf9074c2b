import { useEffect, useState } from 'react'
import { TokenStorageUseCase } from '../../../domain/session/token_storage_use_case'
import { useDependency } from '../../../kernel/page_context'

/** The signed-in user's ID. Undefined until it has been read. */
export function useUserId(): number | undefined {
  const tokens = useDependency(TokenStorageUseCase)
  const [id, setId] = useState<number>()
  useEffect(() => void tokens.getStoredUserId().then(setId), [tokens])
  return id
}
