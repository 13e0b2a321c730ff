import type { HtmlTagDescriptor, Plugin, Rolldown } from "vite";

type Bundle = Rolldown.OutputBundle;

/** A script with all scripts that it imports, without those that it may load later. */
function listScripts(bundle: Bundle, name: string, found = new Set<string>()): Set<string> {
  const chunk = bundle[name];
  if (found.has(name) || chunk?.type !== "chunk") return found;
  found.add(name);
  for (const imported of chunk.imports) listScripts(bundle, imported, found);
  return found;
}

function listStyles(bundle: Bundle, scripts: Iterable<string>): string[] {
  return [...scripts].flatMap((name) => {
    const chunk = bundle[name];
    return chunk?.type === "chunk" ? [...(chunk.viteMetadata?.importedCss ?? [])] : [];
  });
}

/**
 * Has the page fetch a part of the client that its first script loads in any case, while that script is still on its
 * way. `path` is the end of the part's module path.
 */
export function preloadPart(path: string): Plugin {
  return {
    name: "preload-part",
    transformIndexHtml: {
      order: "post",
      handler(html, { bundle }) {
        const part = Object.values(bundle ?? {}).find(
          (file) => file.type === "chunk" && file.facadeModuleId?.endsWith(path),
        );
        if (!bundle || !part) return [];
        const scripts = listScripts(bundle, part.fileName);
        const links: HtmlTagDescriptor["attrs"][] = [
          ...[...scripts].map((name) => ({ rel: "modulepreload", crossorigin: true, href: `/${name}` })),
          ...listStyles(bundle, scripts).map((name) => ({
            rel: "stylesheet",
            crossorigin: true,
            href: `/${name}`,
          })),
        ];
        return links
          .filter((attrs) => !html.includes(String(attrs?.href)))
          .map((attrs) => ({ tag: "link", attrs, injectTo: "head" }));
      },
    },
  };
}
