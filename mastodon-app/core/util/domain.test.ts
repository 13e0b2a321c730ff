import { expect, it } from "vitest";
import { settings } from "../../settings.ts";
import { cleanServerName, getDomain, parseURL, toUnicode } from "./domain.ts";
import { serverURL } from "./serverURL.ts";

it("shows a domain as people know it", () => {
  expect(getDomain("https://www.xn--bcher-kva.example/a?b")).toBe("bücher.example");
  expect(getDomain("no address")).toBe("");
});

it("leaves a name alone that nobody can read", () => {
  expect(toUnicode("ann@xn--bcher-kva.example")).toBe("ann@bücher.example");
  expect(toUnicode("ann@xn--99999999.example")).toBe("ann@xn--99999999.example");
});

it("reads no address from an empty text, also with a base", () => {
  expect(parseURL("", "https://a.example")).toBeNull();
  expect(parseURL("/b", "https://a.example")?.href).toBe("https://a.example/b");
});

it("asks practice servers on this machine without encryption, others never", () => {
  expect(serverURL("first.localhost:4101")).toBe("https://first.localhost:4101");
  settings.MIRELO_PRACTICE = true;
  expect(serverURL("first.localhost:4101")).toBe("http://first.localhost:4101");
  expect(serverURL("localhost.example")).toBe("https://localhost.example");
  settings.MIRELO_PRACTICE = false;
});

it.each([
  [" Mastodon.Example ", "mastodon.example"],
  ["Https://a.example/@ann?x#y", "a.example"],
  ["@ann@a.example", "a.example"],
  ["https://a.example:8443/", "a.example:8443"],
  ["https://a.example/@ann@b.example", "a.example"],
  ["Bücher.example", "xn--bcher-kva.example"],
  ["ｍａｓｔｏｄｏｎ．ｅｘａｍｐｌｅ", "mastodon.example"],
  ["＠ann＠a。example", "a.example"],
  ["mast", "mast"],
  ["a. example", "a.example"],
])("reads the server in %j", (text, server) => expect(cleanServerName(text)).toBe(server));
