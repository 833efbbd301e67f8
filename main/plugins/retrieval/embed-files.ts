/*
 * Embeds a batch of documents ahead of the first question. The chosen model decides which vector
 * store is opened, the files are looked up in the library, and documents whose vectors are already
 * current are set aside. The rest go through `ensureDocumentEmbedded` one after another, so an
 * error or a stop ends the whole call, while documents finished before it keep their stored
 * vectors.
 */
import type { EmbeddingsOptions, EmbeddingsResult, RetrievalFile } from '../../../bridge/ai'
import { openVectorStore } from '../vectors'
import { type ChunkOptions, defaultChunkOptions, ensureDocumentEmbedded, isEmbedded } from './embed-document'
import { findLibraryDocuments, type LibraryDocument } from './library-documents'
import { resolveEmbeddingService } from './model-choice'

/** Stores the embeddings of documents before the first question about them. */
export async function embedFiles(
  files: RetrievalFile[],
  options: EmbeddingsOptions = {},
  signal?: AbortSignal,
): Promise<EmbeddingsResult> {
  const choice = await resolveEmbeddingService({
    serviceId: options.serviceId || options.embeddingServiceId,
    modelId: options.modelId || options.embeddingModelId,
  })
  const store = await openVectorStore(choice.modelKey)
  const documents = await findLibraryDocuments(files)
  const skipped: LibraryDocument[] = []
  for (const document of documents) {
    // For a text that changes this compares digests, so an edited text is embedded again although
    // it has vectors.
    if (await isEmbedded(store, document)) skipped.push(document)
  }
  const remaining = documents.filter((document) => !skipped.includes(document))
  let vectorCount = 0
  for (const document of remaining) {
    // A document without text adds 0 here but still counts as processed in the message.
    vectorCount += await ensureDocumentEmbedded(choice, store, document, readChunkOptions(options), signal)
  }
  return {
    message: remaining.length
      ? `Successfully processed ${remaining.length} files for embeddings`
      : `All ${documents.length} files already have embeddings`,
    vectorCount,
    skippedFiles: skipped.map((document) => ({ ...document })),
    embedding: { serviceId: choice.service.id, modelId: choice.modelId, modelKey: choice.modelKey },
  }
}

/** Replaces invalid options by their defaults. */
function readChunkOptions({ chunkSize, chunkOverlap, batchSize }: EmbeddingsOptions): ChunkOptions {
  const { chunkSize: size, chunkOverlap: overlap, batchSize: batch } = defaultChunkOptions
  // Each option is judged by itself: a `chunkSize` of 0 becomes 1400, while a `chunkOverlap` of 0
  // is valid and stays.
  return {
    chunkSize: isAtLeast(1, chunkSize) ? chunkSize : size,
    chunkOverlap: isAtLeast(0, chunkOverlap) ? chunkOverlap : overlap,
    batchSize: isAtLeast(1, batchSize) ? batchSize : batch,
  }
}

/**
 * Nothing is converted, so "24", 2.5 and NaN all fail.
 */
const isAtLeast = (least: number, value: unknown): value is number =>
  Number.isInteger(value) && (value as number) >= least
