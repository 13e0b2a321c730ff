import { expect, test } from "vitest";
import type { SiteFiles } from "../../tools/build/site.ts";
import { buildSite } from "./buildSite.ts";

const site = await buildSite();

function readPage(files: SiteFiles, path: string): string {
  return files.get(path)?.toString() ?? "";
}
function readClient(files: SiteFiles): { client_id: string } {
  return JSON.parse(readPage(files, "/oauth-client-metadata.json"));
}
function readImportMap(files: SiteFiles): Record<string, string> {
  const [, json = ""] = /<script type="importmap">(.*?)<\/script>/.exec(readPage(files, "/index.html")) ?? [];
  return JSON.parse(json).imports;
}

test("every module and library that a written module imports is found through the page's import map", () => {
  const imports = readImportMap(site.files);
  for (const address of Object.values(imports)) expect(site.files.has(address), address).toBe(true);
  const wanted = [...site.files].flatMap(([path, code]) => {
    const names = path.startsWith("/js/")
      ? code.toString().match(/(?<=\b(?:from|import\(?) ?")[^"$]+(?=")/g)
      : null;
    return (names ?? []).map((name) =>
      name.startsWith(".") ? new URL(name, `http://site${path}`).pathname : name,
    );
  });
  expect(wanted.length).toBeGreaterThan(100);
  expect(wanted.filter((name) => !(name in imports) && !site.files.has(name))).toEqual([]);
  expect(Object.keys(imports)).toEqual(expect.arrayContaining(["/js/app.ts", "lit-html"]));
  expect([...site.files.keys()].filter((path) => /\.test-|\/flows\//.test(path))).toEqual([]);
});

test("Safari, too, leaves out of a selection what can't be selected", () => {
  expect(readPage(site.files, "/index.html")).toMatch(/\.avatar-baseline\{[^}]*-webkit-user-select:none/);
});

test("other settings change the file of the settings alone, so the rest stays cached", async () => {
  const other = await buildSite({ settings: { plcDirectoryUrl: "http://localhost:1" } });
  const before = readImportMap(site.files);
  const after = readImportMap(other.files);
  expect(Object.keys(after).filter((specifier) => after[specifier] !== before[specifier])).toEqual([
    "/js/settings.ts",
  ]);
  expect(readPage(other.files, after["/js/settings.ts"] ?? "")).toContain("http://localhost:1");
});

test("the sign-in page alone counts as development, and the client names itself by its host", () => {
  expect(readPage(site.files, "/index.html")).toContain('"environment":"production"');
  expect(readPage(site.files, "/callback.html")).toContain('"environment":"development"');
  const client = readClient(site.files);
  expect(readPage(site.files, "/index.html")).toContain(`"hostName":"${new URL(client.client_id).host}"`);
});

test("a deployment with keys of its own says where they are, and its pages ask the host to sign", async () => {
  const oauthKeysUrl = "https://tavrel.example/oauth/keys.json";
  const { files } = await buildSite({ settings: { oauthKeysUrl } });
  expect(readClient(files)).toMatchObject({
    token_endpoint_auth_method: "private_key_jwt",
    token_endpoint_auth_signing_alg: "ES256",
    jwks_uri: oauthKeysUrl,
  });
  expect(readPage(files, "/callback.html")).toContain('"useConfidentialOauth":true');
});
