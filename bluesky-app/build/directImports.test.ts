import { resolve } from "node:path";
import { expect, test } from "vitest";
import { DirectImports } from "./directImports.ts";

test("a name is taken from where it is written, and nothing comes along for its neighbours", async () => {
  const directImports = new DirectImports(resolve(import.meta.dirname, ".."));
  const source = [
    'import { buildQueryString, type Poller, wait as pause } from "../core/utils.ts";',
    'import { nothing } from "lit-html";',
    'export { wait } from "../core/utils.ts";',
  ];
  const written = await directImports.rewrite("views/any.view.ts", source.join("\n"));
  expect(written.match(/(?<=from ")[^"]+/g)).toEqual([
    "../core/utils/lists.ts",
    "../core/utils/waiting/waiting.ts",
    "lit-html",
  ]);
  expect(written).toContain("wait as pause");
});
