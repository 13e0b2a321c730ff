import { expect, it } from "vitest";
import { findTexts } from "./findTexts.ts";

const IMPORTS = `import { msg, t as say } from "../core/i18n/t.ts";
import { RichText } from "../core/i18n/RichText.tsx";
`;
const find = (code: string) => findTexts(IMPORTS + code, "page.tsx");

it("finds texts wherever the code shows them", () => {
  const { texts, problems } = find(`
    const LABELS = { post: msg("Post", "post.title"), public: msg("Public") };
    const t = (text: string) => text;
    t("Somebody else's t");
    say(isOpen ? "Show less" : \`Show more\`);
    say(LABELS.public);
    const page = <p title={say("Unfollowed #{hashtag}", { hashtag })}>😀 <RichText text="Hi <0>{name}</0> & <b/>"
      values={{ name: <i /> }} components={{ 0: <a />, b: <br /> }} /></p>;`);
  expect(problems).toEqual([]);
  expect(texts.map(({ text, id, isNamed }) => [text, isNamed && id])).toEqual([
    ["Post", "post.title"],
    ["Public", false],
    ["Show less", false],
    ["Show more", false],
    ["Unfollowed #{hashtag}", false],
    ["Hi <0>{name}</0> & <b/>", false],
  ]);
});

it.each([
  ['say("Hi {name}")', "is not given name"],
  ['say("Hi {0}", [a, b])', "does not use 1"],
  ['say("Hi", { name })', "does not use name"],
  ['<RichText text="<0>Hi</0>" />', "is not given 0"],
  ['say("Hi " + name)', "as a whole"],
  ['<RichText text="Hi &amp; bye" />', "as itself"],
  ["msg(name)", "can be marked"],
  ['say("{count, plural, one {#}")', "is no message"],
])("complains about %s", (code, problem) => {
  expect(find(`\n${code};`).problems).toEqual([
    expect.stringMatching(new RegExp(`^page.tsx:4: .*${problem}`)),
  ]);
});

it.each(["say('Hi {name}', values)", "say('Hi {name}', { ...values })", "say(LABELS[kind], { name })"])(
  "leaves what shows only at run time: %s",
  (code) => {
    expect(find(code).problems).toEqual([]);
  },
);
