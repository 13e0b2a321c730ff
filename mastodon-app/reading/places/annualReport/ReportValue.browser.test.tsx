import { afterEach, expect, it } from "vitest";
import { clearPage, draw } from "../../../core/kit/testPage.tsx";
import { ReportValue } from "./ReportValue.tsx";

afterEach(clearPage);

it("a month that nobody can read costs the report no more than its cell", () => {
  const months = [{ month: 2 }, { month: "2026-03" }, { month: null }, { month: 13 }];
  draw(
    <ReportValue
      name="timeSeries"
      value={months}
      answer={{ annualReports: [], accounts: [], statuses: [] }}
    />,
  );
  const cells = [...document.querySelectorAll("td")].map(({ textContent }) => textContent);
  expect(cells).toEqual(["February", "2026-03", "", "13"]);
});
