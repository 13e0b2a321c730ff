import { isObject } from "./formats.ts";

/** Who translates: the makers' service, or a server that the user names. */
export interface TranslationServiceConfig {
  service: "corvane" | "libre_translate";
  /** The user's own server, also while the makers' service translates. */
  server?: string | undefined;
  api_key?: string | undefined;
}

/** Where pictures and films go: the account's own media servers, or one upload service. */
export type MediaUploadServiceConfig = { type: "blossom" } | { type: "nip96"; service: string };

export function readTranslationServiceConfig(value: unknown): TranslationServiceConfig | undefined {
  if (!isObject(value)) return undefined;
  const { service, server, api_key } = value;
  if (service !== "corvane" && service !== "libre_translate") return undefined;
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
