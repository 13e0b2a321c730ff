import "./pageState.ts";

interface AppModule {
  main: () => Promise<void>;
}

function fail(): void {
  globalThis.hasErrored = true;
  globalThis.showErrorState();
}

export async function startApp(loadApp: () => Promise<AppModule> = () => import("../app.ts")): Promise<void> {
  let app: AppModule;
  try {
    app = await loadApp();
  } catch (error) {
    console.error("Error loading app module:", error);
    fail();
    return;
  }
  try {
    await app.main();
    globalThis.hasLoaded = true;
  } catch (error) {
    console.error("Error in main function:", error);
    fail();
  }
}
