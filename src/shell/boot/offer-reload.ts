/** Shows "Try again" if the page's own script or style can't be loaded: without them the page stays empty. */
function offerReload({ target, type }: Event): void {
  const part = target as HTMLLinkElement;
  // a captive portal answers with HTML: the style sheet then "loads", but has no rules
  const isLost = type === "error" || part.sheet?.cssRules.length === 0;
  // the phone app repairs its own files: see rescue.js
  if (!isLost || !part.matches?.("script[type=module],#app~link") || localStorage.getItem("bIsNative") === "true")
    return;
  const again = Object.assign(document.createElement("button"), { className: "again", textContent: "Try again" });
  again.onclick = () => location.reload();
  document.documentElement.append(again);
}

for (const type of ["error", "load"]) addEventListener(type, offerReload, true);
