/*
 * Shows an alert in its own window, outside of the client. The desktop application and the packaged browser application
 * tell this page what to show. They close the window when the user has acknowledged the alert.
 */
const FALLBACK = './default-emergency.png';
const PATIENCE_MS = 1200;
/** The button is disabled at first, because the user may be pressing something else when the alert appears. */
const SURPRISE_MS = 500;

const button = document.getElementById('acknowledge');
const picture = document.getElementById('picture');
const text = document.getElementById('text');
const desktop = globalThis.duruHost?.emergency;

let wanted;
const fallbackTimer = setTimeout(showFallback, PATIENCE_MS);

/** Replaces the picture as soon as the new one has loaded, unless another one is wanted by then. */
async function load(href, isFetched) {
  wanted = href;
  const loaded = new Image();
  loaded.src = isFetched ? await fetchPackagedPicture(href) : href;
  await loaded.decode();
  if (wanted === href) picture.src = loaded.src;
}

/** Shows the default picture, but never in place of an alert's own picture. */
function showFallback() {
  if (!picture.src) picture.src = FALLBACK;
}

async function showPicture(splashUrl) {
  clearTimeout(fallbackTimer);
  try {
    const { href } = new URL(splashUrl, location.href);
    const isRemote = /^[a-z][a-z\d+.-]*:/i.test(splashUrl);
    await load(href, packagedStorage && isRemote);
  } catch (error) {
    console.error('the picture did not load', error);
    showFallback();
  }
}

function show({ message, splash_url }) {
  const words = String(message ?? '').trim();
  const splashUrl = String(splash_url ?? '').trim();
  if (words) text.textContent = words;
  if (splashUrl) void showPicture(splashUrl);
}

button.disabled = true;
setTimeout(() => {
  button.disabled = false;
  if (packagedStorage) button.focus();
}, SURPRISE_MS);

button.addEventListener('click', () => {
  if (desktop) void desktop.acknowledge();
  else if (packagedStorage) acknowledgeInPackagedApp();
});

if (packagedStorage) {
  lockInput(button);
  followPackagedPayload(show);
}
if (desktop) {
  globalThis.duruHost.on('emergency', show);
  desktop.current().then(show);
}
