import { expect, test } from "vitest";
import { judgeImport } from "./checkImports.ts";

test.for([
  ["views/home.view.ts", "dataLayer/dataLayer.ts", true],
  ["dataLayer/requests.ts", "api.ts", true],
  ["toasts.ts", "templates/icons.ts", true],
  ["templates/postCard.ts", "viewContext.ts", true],
  ["api.ts", "dataLayer/dataLayer.ts", false],
  ["templates/postCard.ts", "interactionHandlers/posts.ts", false],
  ["components/report-dialog.ts", "views/home.view.ts", false],
  ["signals.ts", "components/component.ts", false],
] as const)("%s may import %s: %s", ([path, target, isAllowed]) => {
  expect(judgeImport(path, target) === undefined).toBe(isAllowed);
});
