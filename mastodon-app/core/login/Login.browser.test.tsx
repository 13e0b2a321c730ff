import "../../styles/base.css";
import "../../styles/controls.css";
import { expect, it, onTestFinished } from "vitest";
import { page } from "vitest/browser";
import { clearPage, draw } from "../kit/testPage.tsx";
import { Login } from "./Login.tsx";

it("whoever reads large letters on a small phone reaches every part of the login", async () => {
  const { documentElement: root } = document;
  await page.viewport(320, 640);
  root.style.setProperty("--text-size", "32px");
  onTestFinished(async () => {
    clearPage();
    root.style.removeProperty("--text-size");
    await page.viewport(414, 896);
  });
  draw(<Login />);
  for (const control of document.querySelectorAll("input, select, button, a")) {
    expect(control.getBoundingClientRect().right).toBeLessThanOrEqual(320);
  }
});
