import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { client as bluesky } from "../bluesky-app/client.config.ts";
import { checkImports, judgeImport } from "./checkImports.ts";

test.for([
  ["views/home/home.view.ts", "dataLayer/dataLayer.ts", true],
  ["dataLayer/requests.ts", "network/api.ts", true],
  ["core/page/toasts.ts", "core/icons.ts", true],
  ["ui/posts/postCard.ts", "viewContext.ts", false],
  ["network/api.ts", "dataLayer/dataLayer.ts", false],
  ["ui/posts/postCard.ts", "interactionHandlers/posts.ts", false],
  ["dialogs/reports/report-dialog.ts", "views/home/home.view.ts", false],
  ["core/signals.ts", "ui/drawing/component.ts", false],
] as const)("%s may import %s: %s", ([path, target, isAllowed]) => {
  expect(judgeImport(bluesky.imports, path, target) === undefined).toBe(isAllowed);
});

test("a client's folder is read whole: components too, places that nobody named, and ways out of it", async () => {
  const folder = await mkdtemp(join(tmpdir(), "imports-"));
  for (const name of ["ui", "notes", "elsewhere"]) await mkdir(join(folder, name));
  await writeFile(join(folder, "ui/Button.tsx"), 'import { Note } from "../notes/Note.tsx";');
  await writeFile(join(folder, "notes/Note.tsx"), 'const late = import("../../other-app/Note.tsx");');
  await writeFile(join(folder, "notes/Note.test.tsx"), 'import "../../practice/people.ts";');
  await writeFile(join(folder, "elsewhere/new.ts"), "");
  const faults = checkImports(folder, {
    layers: [
      ["notes", /^notes\//],
      ["ui", /^ui\//],
    ],
  });
  await rm(folder, { recursive: true });
  expect(faults.sort()).toEqual([
    "elsewhere/new.ts lies in no layer that client.config.ts names",
    "notes/Note.tsx imports ../other-app/Note.tsx, which is no part of this client",
    "ui/Button.tsx (ui) imports notes/Note.tsx from above (notes)",
  ]);
});
