import { expect, test } from "vitest";
import { shortenQuestion } from "./shortenQuestion.ts";

test.each([
  ["Are you sure?", "Unfollow", "Unfollow?"],
  ["هل أنت متأكد؟", "إلغاء المتابعة", "إلغاء المتابعة؟"],
  ["¿Seguro?", "Dejar de seguir", "¿Dejar de seguir?"],
  ["Êtes-vous sûr\u00a0?", "Ne plus suivre", "Ne plus suivre\u00a0?"],
  ["よろしいですか？", "フォロー解除", "フォロー解除？"],
  ["แน่ใจหรือไม่", "เลิกติดตาม", "เลิกติดตาม"],
])("%s is asked in short", (question, words, short) => {
  expect(shortenQuestion(question, words)).toBe(short);
});
