// Stands in the page itself: a phone that was full or broke off may have damaged any script. When the page's own ones
// don't run, the app's first page looks for that. If it is that page which doesn't run, the app returns to the files that
// it was installed with, and those bring the newest again.
setTimeout(async () => {
  const phone = globalThis.Capacitor;
  if (!phone?.nativePromise || document.documentElement.dataset.runs) return;
  localStorage.removeItem("wholeClient");
  const { path } = await phone.nativePromise("WebView", "getServerBasePath", {});
  // folders that came later are named by their time
  if (!/\/\d+$/.test(path)) return;
  if (location.pathname.includes("/mobile/")) location.replace("../index.html");
  else await phone.nativePromise("WebView", "setServerAssetPath", { path: "public" });
}, 15_000);
