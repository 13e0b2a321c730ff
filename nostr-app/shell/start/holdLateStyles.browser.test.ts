import { expect, test } from "vitest";
import { holdLateStyles } from "./holdLateStyles.ts";

test("late styles hold nothing up, and count before anybody hears that they are there", async () => {
  holdLateStyles(true);
  const link = document.createElement("link");
  link.rel = "stylesheet";
  link.href = URL.createObjectURL(new Blob([":root { --late: here }"], { type: "text/css" }));
  const heard = new Promise((resolve) => {
    link.addEventListener("load", () =>
      resolve(getComputedStyle(document.documentElement).getPropertyValue("--late")),
    );
  });
  document.head.append(link);
  await Promise.resolve();
  expect(link.media).toBe("print");
  expect(await heard).toBe("here");
  link.remove();
});
