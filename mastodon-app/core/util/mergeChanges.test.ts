import { expect, test } from "vitest";
import { mergeChanges } from "./mergeChanges.ts";

test("what somebody changed counts, what they left alone stays as it is by now", () => {
  const seen = { title: "Harbour", exclusive: false, context: ["home"] };
  const wanted = { title: "Harbour", exclusive: true, context: ["home"] };
  const now = { id: "1", title: "Old harbour", exclusive: false, context: ["home", "public"] };
  expect(mergeChanges(wanted, seen, now)).toEqual({
    title: "Old harbour",
    exclusive: true,
    context: ["home", "public"],
  });
});
