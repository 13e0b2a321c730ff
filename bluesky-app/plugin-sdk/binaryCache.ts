import { hostCall } from "./runtime.ts";

/** Exactly the bytes that are seen: a view may show only a part of its buffer. */
function toBuffer(data: ArrayBuffer | ArrayBufferView): ArrayBuffer {
  if (!ArrayBuffer.isView(data)) return data;
  return new Uint8Array(data.buffer, data.byteOffset, data.byteLength).slice().buffer;
}

/** Bytes that the plugin keeps on this device. */
export class BinaryCache {
  get(key: string) {
    return hostCall("getBinaryCacheEntry", { key: String(key) });
  }

  has(key: string) {
    return hostCall("hasBinaryCacheEntry", { key: String(key) });
  }

  keys() {
    return hostCall("listBinaryCacheEntries");
  }

  async put(key: string, data: ArrayBuffer | ArrayBufferView): Promise<void> {
    await hostCall("putBinaryCacheEntry", { key: String(key), data: toBuffer(data) });
  }

  delete(key: string) {
    return hostCall("deleteBinaryCacheEntry", { key: String(key) });
  }
}
