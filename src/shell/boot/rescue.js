// Inline script for the phone app. A full disk or a crash may have damaged any of the app's files. If this page's scripts
// don't run within 15 s, the app's first page opens, which repairs damaged files. If that is the page that doesn't run, the
// app returns to the files that it was installed with, and these download the latest client again.
setTimeout(async () => {
  const phone = globalThis.Capacitor;
  if (!phone?.nativePromise || document.documentElement.dataset.runs) return;
  localStorage.removeItem("wholeClient");
  const { path } = await phone.nativePromise("WebView", "getServerBasePath", {});
  // the folder of a downloaded client is named after its time; the installed files need no repair
  if (!/\/\d+$/.test(path)) return;
  if (location.pathname.includes("/mobile/")) location.replace("../index.html");
  else await phone.nativePromise("WebView", "setServerAssetPath", { path: "public" });
}, 15_000);
