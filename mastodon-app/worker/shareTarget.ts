interface PendingShare {
  title: string;
  text: string;
  url: string;
  files: File[];
  timestamp: number;
}

let pending: PendingShare | undefined;

/** Keeps what another app shares until a page of the client asks for it. */
export async function receiveShare(request: Request): Promise<Response> {
  try {
    const form = await request.formData();
    const read = (name: string) => String(form.get(name) ?? "");
    pending = {
      title: read("title"),
      text: read("text"),
      url: read("url"),
      files: form.getAll("files").filter((file) => file instanceof File),
      timestamp: Date.now(),
    };
  } catch (error) {
    console.error("[worker] Unreadable share:", error);
  }
  return new Response(null, { status: 303, headers: { location: "./" } });
}

export function handleMessage({ data, source }: ExtendableMessageEvent): void {
  if (data?.type !== "client-ready" || !pending || !source) return;
  source.postMessage({ type: "share-target", data: pending, action: "compose-with-shared-data" });
  pending = undefined;
}
