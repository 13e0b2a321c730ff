/*
 * Bundles example plugins in memory from their entry scripts, starts each in a test worker and
 * checks what it registers and draws. `readExample` yields the bundled code, `startExample` wraps
 * it so that it can register itself, and the tests then wait for `host.ready` before they look up
 * handler numbers among the registrations and call them.
 */
import { build } from "esbuild";
import { expect, test, vi } from "vitest";
import { startWorker } from "./testHost.ts";

async function readExample(name: string): Promise<string> {
  const entryPoint = new URL(`../plugin-examples/${name}/main.js`, import.meta.url).pathname;
  const { outputFiles } = await build({ entryPoints: [entryPoint], write: false });
  return outputFiles[0]?.text ?? "";
}

async function startExample(name: string, methods: Record<string, (...args: unknown[]) => unknown>) {
  // The bundle needs `module` and `require` in place before it runs, and its default export can be
  // registered only afterwards. Whatever name is required, the answer is `TavrelPlugin`.
  const pluginSource = `
    const module = {};
    module.exports = {};
    const require = () => TavrelPlugin;
    ${await readExample(name)}
    module.exports.default.register();`;
  return startWorker({ pluginSource, methods });
}

test.each(["forecast", "metric", "notebook", "quiet-words"])(
  "the example %s starts and draws",
  async (name) => {
    // An example that makes a request gets a failure with an empty body, so it has to draw without
    // the data.
    const fetch = () => ({ status: 503, ok: false, headers: {}, body: new ArrayBuffer(0) });
    const { host } = await startExample(name, { fetch });
    expect(await host.ready).toEqual({ type: "ready" });
    const registrations = host.list("register");
    // Without this check an example that registers nothing would pass, as the loop would have
    // nothing to go through.
    expect(registrations).not.toEqual([]);
    for (const registration of registrations) {
      if (!("displayHandlerId" in registration)) continue;
      expect(await host.call(registration.displayHandlerId)).toMatchObject({ value: { type: "element" } });
    }
  },
);

test("the notebook keeps what was written on another device meanwhile, and says when it can't save", async () => {
  let stored: unknown = { notes: { a: { handle: "a", text: "old" } } };
  const saveData = vi.fn((fields: unknown) => {
    stored = (fields as { data: unknown }).data;
  });
  const { host } = await startExample("notebook", { loadData: () => stored, saveData });
  await host.ready;
  const tab = host.list("register").find(({ target }) => target === "settingTab");
  const drawn = await host.call(tab && "displayHandlerId" in tab ? tab.displayHandlerId : -1);
  // The number of the first change handler in the drawn tree. The fallback -1 stands for no
  // handler.
  const [, change = -1] = /"change":(\d+)/.exec(JSON.stringify(drawn)) ?? [];
  const toggle = (checked: boolean) => host.call(Number(change), { type: "change", target: { checked } });

  const notes = { b: { handle: "b", text: "new" } };
  // Replaced after the tab was drawn: saving the copy loaded earlier would bring back note `a` and
  // lose `b`.
  stored = { notes };
  await toggle(false);
  expect(stored).toEqual({ notes, showsBadges: false });
  // Fails the next save alone, which has to end in exactly one toast.
  saveData.mockImplementationOnce(() => {
    throw new Error("No connection");
  });
  await toggle(true);
  await host.flush();
  expect(host.listCalls("showToast")).toHaveLength(1);
});
