import { describe, expect, test, vi } from "vitest";
import { isLocalNetworkUrl, normalizeHttpUrl, normalizeUrl, shortenUrl } from "./url.ts";

describe("addresses have one form", () => {
  test.each([
    ["relay.example", "wss://relay.example/"],
    [" wss://relay.example ", "wss://relay.example/"],
    ["https://relay.example:443//a//b/?z=1&a=2#top", "wss://relay.example/a/b?a=2&z=1"],
    ["localhost:4869", "ws://localhost:4869/"],
    ["192.168.1.5:7777", "ws://192.168.1.5:7777/"],
    ["10.0.0.5:7777", "wss://10.0.0.5:7777/"],
    ["http://relay.example:80", "ws://relay.example/"],
    ["ftp://relay.example/x", "ftp://relay.example/x"],
  ])("relay %s", (text, url) => {
    expect(normalizeUrl(text)).toBe(url);
  });

  test.each([
    ["wss://media.example/", "https://media.example/"],
    ["site.example/path/", "https://site.example/path"],
    ["http://site.example:80/?b&a", "http://site.example/?a=&b="],
    ["javascript://site.example/%0aalert(1)", ""],
    ["data://x", ""],
  ])("web address %s", (text, url) => {
    expect(normalizeHttpUrl(text)).toBe(url);
  });

  test("what is no address gives nothing and is told once", () => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    expect(normalizeUrl("wss://")).toBe("");
    expect(warn).toHaveBeenCalledExactlyOnceWith("Invalid URL:", "wss://");
    // In Chromium a host name may hold any words, encoded.
    expect(normalizeUrl("wss://not%20a%20relay")).toBe("");
  });
});

test.each([
  ["ws://192.168.0.2:4848", true],
  ["wss://172.20.1.1", true],
  ["ws://printer.local", true],
  ["ws://[::1]:7000", true],
  ["ws://[fd12::1]", true],
  ["wss://172.32.0.1", false],
  ["ws://127.0.0.2", false],
  ["wss://10.relay.example", false],
  ["wss://fc-club.example", false],
  ["not an address", false],
])("%s lies in a local network: %s", (url, isLocal) => {
  expect(isLocalNetworkUrl(url)).toBe(isLocal);
});

test.each([
  ["https://www.site.example/", 40, "site.example"],
  ["https://site.example:8080/a/b/?q=1#x", 40, "site.example/a/b"],
  [`https://site.example/${"a".repeat(60)}`, 40, `site.example/${"a".repeat(24)}...`],
  [`https://${"a".repeat(50)}.example/path`, 40, `${"a".repeat(37)}...`],
  ["http://www.not an address", 12, "not an ad..."],
  [
    "https://pt.site.example/wiki/S%C3%A3o%2FPaulo%20%E2%80%AE",
    60,
    "pt.site.example/wiki/São%2FPaulo%20%E2%80%AE",
  ],
  ["https://site.example/%E0%B8%97%E0%B8%B5%E0%B9%88%E0%B8%99%E0%B8%B5%E0%B9%88", 18, "site.example/..."],
])("%s is shown in %i characters", (url, maxLength, text) => {
  expect(shortenUrl(url, maxLength)).toBe(text);
});
