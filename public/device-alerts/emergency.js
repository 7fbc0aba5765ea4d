/*
 * Shows an alert in its own window, outside of the client. The desktop application and the packaged browser application
 * tell this page what to show. They close the window when the user has acknowledged the alert.
 */
const FALLBACK = './default-emergency.png';
const PATIENCE_MS = 1200;
/**
 * The button is disabled at first, because the user may be pressing something else when the alert appears. In the packaged
 * application, it then takes the focus, and somebody may be typing.
 */
const SURPRISE_MS = packagedStorage ? 2000 : 500;

const desktop = globalThis.duruHost?.emergency;

let shown = begin();

/**
 * Fills the page for the alert with this id. Each alert gets elements and a state of its own, so that nothing of the
 * last one stays: a new alert can say the opposite. Returns the function that shows the alert's text and picture.
 */
function begin(id) {
  const view = document.querySelector('template').content.cloneNode(true);
  const [button, picture, text] = ['button', '#picture', 'h1'].map((part) => view.querySelector(part));
  let wanted;

  /** Replaces the picture as soon as the new one has loaded, unless another one is wanted by then. */
  async function load(href, isFetched) {
    wanted = href;
    const loaded = new Image();
    loaded.src = isFetched ? await fetchPackagedPicture(href) : href;
    await loaded.decode();
    if (wanted === href) picture.src = loaded.src;
  }

  /** Shows the default picture, but never in place of the alert's own picture. */
  function showFallback() {
    if (!picture.src) picture.src = FALLBACK;
  }

  async function showPicture(splashUrl) {
    try {
      const { href } = new URL(splashUrl, location.href);
      const isRemote = /^[a-z][a-z\d+.-]*:/i.test(splashUrl);
      await load(href, packagedStorage && isRemote);
    } catch (error) {
      console.error('the picture did not load', error);
      showFallback();
    }
  }

  function update({ message, splash_url }) {
    const words = String(message ?? '').trim();
    const splashUrl = String(splash_url ?? '').trim();
    if (words) text.textContent = words;
    if (splashUrl) void showPicture(splashUrl);
  }

  function enable() {
    button.disabled = false;
    if (packagedStorage) button.focus();
  }

  setTimeout(showFallback, PATIENCE_MS);
  setTimeout(enable, SURPRISE_MS);
  button.addEventListener('click', () => {
    if (desktop) void desktop.acknowledge(id);
    else if (packagedStorage) acknowledgeInPackagedApp(id);
  });
  document.querySelector('main').replaceChildren(view);
  return { id, update };
}

function show(alert) {
  if (alert.id !== shown.id) shown = begin(alert.id);
  shown.update(alert);
}

if (packagedStorage) {
  lockInput();
  followPackagedPayload(show);
}
if (desktop) {
  globalThis.duruHost.on('emergency', show);
  desktop.current().then(show);
}
