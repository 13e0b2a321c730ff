export interface Line {
  /** 0 for what answers nothing else in the talk. */
  depth: number;
  /** Who says it, when the line begins with a name. */
  by: string | undefined;
  text: string;
}

/** Reads conversations written as lines: ">" for each level of an answer, then perhaps "name:", then the words. */
export const readTalk = (talk: string): Line[] =>
  talk
    .trim()
    .split("\n")
    .map((line) => {
      const [, marks = "", by, text = ""] = /^(>*)\s*(?:([a-z]+): )?(.*)$/.exec(line) ?? [];
      return { depth: marks.length, by, text };
    });
