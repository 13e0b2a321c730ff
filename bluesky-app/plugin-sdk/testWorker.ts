import { build } from "esbuild";

type Sdk = typeof import("./index.ts");

/** The SDK as plugins get it: one script that defines `TavrelPlugin`. */
export async function bundleSdk(): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [new URL("./index.ts", import.meta.url).pathname],
    bundle: true,
    write: false,
    minify: true,
    keepNames: true,
    format: "iife",
    globalName: "TavrelPlugin",
  });
  return outputFiles[0]?.text ?? "";
}

/**
 * A plugin's worker within this process, to be used like a `Worker`. Its scripts see a global scope of their own, and
 * every message goes through a channel, which copies it and refuses what can't be copied.
 */
export class TestWorker extends EventTarget {
  readonly sdk: Sdk;
  readonly #port: MessagePort;

  constructor(source: string) {
    super();
    const { port1, port2 } = new MessageChannel();
    this.#port = port1;
    port1.onmessage = ({ data }) => this.dispatchEvent(new MessageEvent("message", { data }));
    const scope: Record<string, unknown> = {
      postMessage: (message: unknown) => port2.postMessage(message),
      addEventListener: (_type: "message", listener: (event: MessageEvent) => void) => {
        port2.onmessage = listener;
      },
      // What belongs to pages is not there.
      window: undefined,
      document: undefined,
    };
    scope.self = scope;
    scope.globalThis = scope;
    this.sdk = new Function("scope", `with (scope) {\n${source}\nreturn TavrelPlugin;\n}`)(scope);
  }

  postMessage(message: unknown): void {
    this.#port.postMessage(message);
  }

  terminate(): void {
    this.#port.close();
  }
}
