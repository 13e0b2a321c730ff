import { expect, it, onTestFinished } from "vitest";
import { LoginRequiredError } from "../api/pageLogin.ts";
import { showToastNotice } from "../kit/toasts/showToastNotice.ts";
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

it("tells of a request that has failed in words that help", async () => {
  const native = window.alert;
  onTestFinished(() => {
    window.alert = native;
    document.body.replaceChildren();
  });
  replaceAlert();
  alert(new TypeError("Failed to fetch"));
  await expect.poll(() => document.body.textContent).toContain("Your server gave no answer. Try again");
  alert(new Error("Some poll choices are empty"));
  await expect.poll(() => document.body.textContent).toContain("Some poll choices are empty");
});

it("says nothing that already stands there", async () => {
  const native = window.alert;
  onTestFinished(() => {
    window.alert = native;
    document.body.replaceChildren();
  });
  replaceAlert();
  showToastNotice({ text: "Login required.", duration: -1 });
  const readTexts = () => [...document.querySelectorAll(".toastify.on")].map((toast) => toast.textContent);
  await expect.poll(readTexts).toEqual(["Login required."]);
  alert(new LoginRequiredError());
  alert("Something else");
  await expect.poll(() => readTexts().toSorted()).toEqual(["Login required.", "Something else"]);
});
