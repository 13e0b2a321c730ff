import { articles } from "./articleTexts.ts";
import { createCommentTags } from "./comments.ts";
import { pagePictures } from "./pagePictures.ts";
import { namePeople, publish, refer, type Seeding } from "./seeding.ts";

/** Long articles, each with a talk below it. */
export function writeArticles(seeding: Seeding): void {
  const { writer, notes, media } = seeding;
  for (const {
    id,
    author,
    title,
    summary,
    picture,
    tags,
    text,
    minutesAgo,
    comments,
    response,
  } of articles) {
    const article = publish(
      seeding,
      author,
      {
        id,
        kind: 30023,
        content: text,
        tags: [
          ["d", id],
          ["title", title],
          ...(summary ? [["summary", summary]] : []),
          ...(picture ? [["image", media.getPicture(pagePictures[picture]).url]] : []),
          ["published_at", String(Math.round(writer.nowSeconds - (minutesAgo + 900) * 60))],
          ...tags.split(" ").map((tag) => ["t", tag]),
        ],
        minutesAgo,
      },
      response,
    );
    let parent = article;
    for (const [position, [commenter, text]] of comments.entries()) {
      const { content, tags } = notes.format(text);
      const comment = writer.write(commenter, {
        kind: 1111,
        content,
        tags: [...createCommentTags(seeding, article, parent), ...tags],
        minutesAgo: minutesAgo * (0.8 - (0.7 * position) / comments.length),
      });
      // Every third comment is answered by the next one.
      parent = position % 3 === 0 ? comment : article;
    }
  }
}

/** Passages that people have marked: in an article, in a note and outside the network. */
export function writeHighlights(seeding: Seeding): void {
  const { notes } = seeding;
  const [sanna = []] = namePeople(seeding, "sanna", "author");
  const comment = [["comment", "Read this one aloud on the stairs. :lamp:"], notes.getEmojiTag("lamp")];
  const passage =
    "Nobody stays for the first sunset. They stay for the second one, the one that only they have noticed.";
  const write = (author: string, id: string, content: string, tags: string[][], minutesAgo: number) =>
    publish(seeding, author, { id, kind: 9802, content, tags, minutesAgo }, { likes: 5 });
  write("ottoline", "highlight", passage, [refer(seeding, "standing-on-roofs"), sanna, ...comment], 95);
  write(
    "noor",
    "noteHighlight",
    "somebody else keeps quiet about them",
    [refer(seeding, "longWalk"), sanna],
    5000,
  );
  const page = ["r", "https://harbours.example/essays/endings", "source"];
  write("wilma", "pageHighlight", "A harbour is a sentence that ends in water.", [page], 2500);
}
