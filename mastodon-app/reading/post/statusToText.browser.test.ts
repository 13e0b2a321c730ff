import { expect, it } from "vitest";
import { createStatus } from "../../core/state/testStatuses.ts";
import { statusToText } from "./statusToText.ts";

const link = (url: string, name: string) =>
  `<a href="${url}" class="u-url mention">@<span>${name}</span></a>`;

it("copied names say on which server people are, whoever else has the same name", () => {
  const ann = { id: "1", username: "ann", acct: "ann@far.example", url: "https://far.example/@ann" };
  const bob = { id: "2", username: "bob", acct: "bob", url: "https://own.example/@bob" };
  const content = `<p>${link(ann.url, "ann")} and ${link(bob.url, "bob")}, see <a href="${ann.url}">her page</a></p>`;
  const post = createStatus("9", { content, mentions: [ann, bob] });
  expect(statusToText(post, { instance: "own.example" })).toBe(
    "@ann@far.example and @bob@own.example, see her page",
  );
  expect(statusToText(post)).toBe("@ann and @bob, see her page");
});
