import { expect, it, onTestFinished } from "vitest";
import { replaceAlert } from "./replaceAlert.ts";

it("a failure is no longer shown once the form is sent again, a new one is", async () => {
  const native = window.alert;
  onTestFinished(() => {
    window.alert = native;
    document.body.replaceChildren();
  });
  replaceAlert();
  document.body.innerHTML = "<form></form>";
  const form = document.querySelector("form");
  form?.addEventListener("submit", (event) => {
    event.preventDefault();
    alert("Some poll choices are empty");
  });
  alert("Your server gave no answer.");

  form?.requestSubmit();
  const readTexts = () => [...document.querySelectorAll(".toastify.on")].map((toast) => toast.textContent);
  await expect.poll(readTexts).toEqual(["Some poll choices are empty"]);
});
