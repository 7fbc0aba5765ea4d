/*
 * An alert in a window of its own, outside the client. The desktop shell and the packaged browser app tell it what to
 * show, and hear when the user has acknowledged it. They also close the window.
 */
const FALLBACK = './default-emergency.png';
const PATIENCE = 1200;
/** Whoever was pressing something else as the alert came has not seen it yet. */
const SURPRISE = 500;

const button = document.getElementById('acknowledge');
const picture = document.getElementById('picture');
const text = document.getElementById('text');
const desktop = globalThis.duruHost?.emergency;

let wanted;
const fallbackTimer = setTimeout(showFallback, PATIENCE);

/** A picture takes the place of the last one when it has loaded, unless another one is wanted by then. */
async function load(href, isFetched) {
  wanted = href;
  const loaded = new Image();
  loaded.src = isFetched ? await fetchPackagedPicture(href) : href;
  await loaded.decode();
  if (wanted === href) picture.src = loaded.src;
}

/** Never in the place of an alert's own picture. */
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
}, SURPRISE);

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
