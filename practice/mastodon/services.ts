import { Answer, type Call, createRouter } from "../shared/http.ts";
import { SCENES } from "./media.ts";
import { translate } from "./translations.ts";

function answerTranslation(text: string, target: string, source: string) {
  const { text: translated, language, pronunciation } = translate(text, target, source);
  return { translated_text: translated, detected_language: language, pronunciation };
}

const MOODS = ["in the morning", "at noon", "at dusk", "in the rain", "with a gull in front"];

/** Sixty moving pictures for every word; the word "nothing" finds none. */
function searchGifs({ query, headers, site }: Call) {
  const words = query.get("q") ?? "";
  const offset = Number(query.get("offset") ?? 0);
  const total = words === "nothing" ? 0 : 60;
  const count = Math.max(0, Math.min(Number(query.get("limit") ?? 20), total - offset));
  const media = `http://${String(headers.host).replace(site, "first")}/media`;
  const data = Array.from({ length: count }, (_, index) => {
    const place = offset + index;
    const scene = SCENES[place % SCENES.length] ?? "sea";
    const mood = MOODS[place % MOODS.length] ?? "";
    const [width, height] = place % 3 === 0 ? [180, 240] : [240, 180];
    const address = (ending: string) =>
      `${media}/scene-${scene}-${width}x${height}-${place}.${ending}?cid=practice`;
    const picture = {
      width: String(width),
      height: String(height),
      url: address("gif"),
      webp: address("webp"),
    };
    return {
      id: `gif-${place}`,
      title: `${words} GIF, ${scene} ${mood}`,
      alt_text: place % 4 === 0 ? "" : `A ${scene} ${mood}`,
      images: {
        original: { ...picture, mp4: `${media}/film-climb.mp4?cid=practice` },
        fixed_height: picture,
        fixed_height_downsampled: picture,
        fixed_height_small: picture,
      },
    };
  });
  return { data, pagination: { total_count: total, count, offset }, meta: { status: 200, msg: "OK" } };
}

async function describePicture({ query, headers, readBytes }: Call) {
  const body = new Response(new Uint8Array(await readBytes()), {
    headers: { "content-type": String(headers["content-type"] ?? "") },
  });
  const picture = (await body.formData().catch(() => undefined))?.get("image");
  if (!(picture instanceof File)) return new Answer(400, { error: "No picture was sent" });
  return {
    description:
      query.get("lang") === "de"
        ? "Ein Hafen am Abend; zwei Boote liegen nebeneinander."
        : "A harbour in the evening; two boats lie side by side.",
  };
}

const answer = createRouter<unknown>({
  "GET /api/v1/translate": ({ query }) =>
    answerTranslation(query.get("text") ?? "", query.get("tl") ?? "en", query.get("sl") ?? "auto"),
  async "POST /api/v1/translate"({ readJson }) {
    const { text, tl, sl } = await readJson();
    return answerTranslation(String(text), String(tl), String(sl));
  },
  "GET /v1/gifs/search": searchGifs,
  "POST /": describePicture,
});

/** Services beside the servers: translations, moving pictures, descriptions of pictures, pages that posts link to. */
export const answerServices = (call: Call): unknown =>
  answer(call) ?? Answer.page("A page on the web", "<p>Somebody has linked to this page.</p>");
