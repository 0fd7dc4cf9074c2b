/*
 * Describes one source of an assistant's answer, as a schema and the type inferred from it. Every
 * field is optional, so a source may lack even its title or URL.
 */
import * as z from 'zod/mini'
import { createOptionalSchema, roundedDownNumberSchema } from '../../models/json_schemas'

/** Source of an assistant's answer. */
export type ChatSourceModel = z.infer<typeof ChatSourceModel>

export const ChatSourceModel = z.object({
  document_id: createOptionalSchema(z.string()),
  source_file: createOptionalSchema(z.string()),
  page_number: createOptionalSchema(roundedDownNumberSchema),
  section: createOptionalSchema(z.string()),
  excerpt: createOptionalSchema(z.string()),
  title: createOptionalSchema(z.string()),
  url: createOptionalSchema(z.string()),
  score: createOptionalSchema(z.number()),
})
