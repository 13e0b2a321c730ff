import { useState } from "preact/hooks";
import { afterEach, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { clearPage, draw } from "../../core/kit/testPage.tsx";
import { MonthPicker } from "./MonthPicker.tsx";

afterEach(clearPage);

function Picker({ chosen }: { chosen: string[] }) {
  const [value, setValue] = useState("");
  const handleInput = (input: { value: string }) => {
    chosen.push(input.value);
    setValue(input.value);
  };
  return <MonthPicker value={value} min="1983-01" max="2026-03" onInput={handleInput} />;
}

it("takes year and month in any order, in the digits of any keyboard, and nothing outside of its bounds", async () => {
  const chosen: string[] = [];
  draw(<Picker chosen={chosen} />);
  const [month, year] = [page.getByLabelText("Month"), page.getByLabelText("Year")];
  await userEvent.fill(year, "۲۰۲۵");
  await userEvent.selectOptions(month, "05");
  await userEvent.fill(year, "2026");
  await userEvent.selectOptions(month, "03");
  await userEvent.fill(year, "٢٠٢٤");
  await userEvent.selectOptions(month, "");
  expect(chosen).toEqual(["2025-05", "2026-03", "2024-03", ""]);
});
