import { MastoHttpError } from "masto";
import { expect, test, vi } from "vitest";
import { removeOnce } from "./removeOnce.ts";

const missing = new MastoHttpError({ statusCode: 404, message: "Record not found" });
const refused = new MastoHttpError({ statusCode: 403, message: "This action is not allowed" });
const lost = new TypeError("Failed to fetch");

test("is done when only the answer was lost, and when it was gone already", async () => {
  const remove = vi.fn().mockRejectedValueOnce(lost).mockRejectedValueOnce(missing);
  await removeOnce(remove);
  expect(remove).toHaveBeenCalledTimes(2);
});

test("fails when the server refuses, or answers neither time", async () => {
  await expect(removeOnce(() => Promise.reject(refused))).rejects.toBe(refused);
  await expect(removeOnce(() => Promise.reject(lost))).rejects.toBe(lost);
});
