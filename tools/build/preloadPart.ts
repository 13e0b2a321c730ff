import type { Plugin, Rolldown } from "vite";

type Bundle = Rolldown.OutputBundle;

/** A script with all scripts that it imports, without those that it may load later. */
function listScripts(bundle: Bundle, name: string, found = new Set<string>()): string[] {
  const chunk = bundle[name];
  if (found.has(name) || chunk?.type !== "chunk") return [];
  found.add(name);
  for (const imported of chunk.imports) listScripts(bundle, imported, found);
  return [...found];
}

/**
 * Has the page fetch a part of the client that its first script loads in any case, while that script is still on its
 * way. `path` is that of the part's module; its styles are in the page's own sheet.
 */
export function preloadPart(path: string, base: string): Plugin {
  return {
    name: "preload-part",
    transformIndexHtml: {
      order: "post",
      handler(html, { bundle, chunk }) {
        const part = Object.values(bundle ?? {}).find(
          (file) => file.type === "chunk" && file.moduleIds.includes(path),
        );
        if (!bundle || !part || !chunk?.dynamicImports.includes(part.fileName)) return [];
        return listScripts(bundle, part.fileName)
          .map((name) => ({ rel: "modulepreload", crossorigin: true, href: `${base}${name}` }))
          .filter(({ href }) => !html.includes(href))
          .map((attrs) => ({ tag: "link", attrs, injectTo: "head" }));
      },
    },
  };
}
