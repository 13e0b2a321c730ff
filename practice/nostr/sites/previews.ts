import { Answer, type Routes } from "../../shared/http.ts";
import { drawScene } from "../../shared/pictures.ts";
import type { Addresses } from "../addresses.ts";
import type { Picture } from "../seed/types.ts";

interface Page {
  title: string;
  description?: string;
  scene?: Picture["scene"];
}

/** The pages that the seed links to; without internet no other can be read. */
const PAGES: Record<string, Page> = {
  "rooflines.example/standing-on-roofs": {
    title: "A short history of standing on roofs",
    description: "Chimney sweeps, astronomers, one goat.",
    scene: "town",
  },
  "corvane.example/notes/26.9.2": {
    title: "Corvane 26.9.2: calmer threads, faster roofs",
    description: "Everything that has changed, in four short paragraphs.",
  },
  "library.example/lamps": { title: "Lamps, and who they wait for", scene: "night" },
  "library.example/last-lamp": {
    title: "The last lamp: a novel in nine wicks",
    description: "Returned with sand in every chapter but the third.",
    scene: "night",
  },
  "radio.example/chuva": { title: "Vinte minutos de chuva", description: "Sem comentários.", scene: "sea" },
  "ladderclub.example/thursday": {
    title: "Thursday, eight o'clock",
    description: "Bring gloves.",
    scene: "hills",
  },
  "harbours.example/essays/endings": { title: "Endings, or: what a harbour is for", scene: "sea" },
};

/** Title, text and picture of web pages. */
export function createPreviewRoutes(addresses: Addresses): Routes {
  const find = (address: string | null) => {
    const url = address && URL.canParse(address) ? new URL(address) : undefined;
    return url && PAGES[`${url.hostname}${url.pathname}`];
  };
  return {
    "GET /"({ site, query }) {
      const address = query.get("url");
      const page = find(address);
      if (!page) return new Answer(404, { error: "This page can't be read" });
      const { title, description, scene } = page;
      const image = scene && `${addresses.getOrigin(site)}/picture?url=${encodeURIComponent(address ?? "")}`;
      return { title, ...(description ? { description } : {}), ...(image ? { image } : {}) };
    },
    async "GET /picture"({ query }) {
      const page = find(query.get("url"));
      if (!page?.scene) return new Answer(404);
      return new Answer(200, await drawScene(page.scene, 1200, 630, page.title), {
        "content-type": "image/jpeg",
      });
    },
  };
}
