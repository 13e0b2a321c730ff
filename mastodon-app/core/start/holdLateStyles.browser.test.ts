import { expect, it } from "vitest";
import { holdLateStyles } from "./holdLateStyles.ts";

const addStyles = (address: string): HTMLLinkElement => {
  const link = Object.assign(document.createElement("link"), { rel: "stylesheet", href: address });
  document.head.append(link);
  return link;
};

it("style sheets that come late hold up nothing until they are there, and then count", async () => {
  holdLateStyles(true);
  const address = URL.createObjectURL(new Blob(["body { --late: 1 }"], { type: "text/css" }));
  const link = addStyles(address);
  const seen = new Promise<string>((resolve) => {
    link.addEventListener("load", () => resolve(getComputedStyle(document.body).getPropertyValue("--late")));
  });
  await Promise.resolve();
  expect(link.media).toBe("print");
  expect(await seen).toBe("1");
  expect(link.media).toBe("");
  link.remove();
});
