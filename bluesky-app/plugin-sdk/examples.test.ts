import { build } from "esbuild";
import { expect, test } from "vitest";
import { startWorker } from "./testHost.ts";

async function readExample(name: string): Promise<string> {
  const entryPoint = new URL(`../plugin-examples/${name}/main.js`, import.meta.url).pathname;
  const { outputFiles } = await build({ entryPoints: [entryPoint], write: false });
  return outputFiles[0]?.text ?? "";
}

test.each(["forecast", "metric", "notebook", "quiet-words"])(
  "the example %s starts and draws",
  async (name) => {
    const pluginSource = `
    const module = {};
    module.exports = {};
    const require = () => TavrelPlugin;
    ${await readExample(name)}
    module.exports.default.register();`;
    const fetch = () => ({ status: 503, ok: false, headers: {}, body: new ArrayBuffer(0) });
    const { host } = await startWorker({ pluginSource, methods: { fetch } });
    expect(await host.ready).toEqual({ type: "ready" });
    const registrations = host.list("register");
    expect(registrations).not.toEqual([]);
    for (const registration of registrations) {
      if (!("displayHandlerId" in registration)) continue;
      expect(await host.call(registration.displayHandlerId)).toMatchObject({ value: { type: "element" } });
    }
  },
);
