import { isObject } from "./formats.ts";

/** Who translates: the makers' service, or a server that the user names. */
export type TranslationServiceConfig =
  { service: "corvane" } | { service: "libre_translate"; server?: string; api_key?: string };

/** Where pictures and films go: the account's own media servers, or one upload service. */
export type MediaUploadServiceConfig = { type: "blossom" } | { type: "nip96"; service: string };

export function readTranslationServiceConfig(value: unknown): TranslationServiceConfig | undefined {
  if (!isObject(value)) return undefined;
  const { service, server, api_key } = value;
  if (service === "corvane") return { service };
  if (service !== "libre_translate") return undefined;
  return {
    service,
    ...(typeof server === "string" && { server }),
    ...(typeof api_key === "string" && { api_key }),
  };
}

export function readMediaUploadServiceConfig(value: unknown): MediaUploadServiceConfig | undefined {
  if (!isObject(value)) return undefined;
  const { type, service } = value;
  if (type === "blossom") return { type };
  return type === "nip96" && typeof service === "string" ? { type, service } : undefined;
}
