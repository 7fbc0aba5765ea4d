/*
 * What an alert's page needs in the packaged browser application. The alert comes through the application's storage,
 * and the page itself must block all other input.
 */
const packagedStorage = globalThis.duruHost?.texts;

function followPackagedPayload(show) {
  const take = (text) => text && show(JSON.parse(text));
  globalThis.duruHost.on('stored', ({ key, text }) => key === 'emergency_payload' && take(text));
  packagedStorage.read('emergency_payload').then(take);
}

function acknowledgeInPackagedApp(id) {
  // The storage tells only of values that differ from the last one. The client may have missed that, so add the time.
  packagedStorage
    .write('emergency_ack', JSON.stringify({ id, time: Date.now() }))
    .catch((error) => console.error('the acknowledgement was not written', error));
}

/** Fetches a picture. The application's content rules forbid to show a remote picture directly, but not to fetch it. */
async function fetchPackagedPicture(address) {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`the picture came with the status ${response.status}`);
  const picture = await response.blob();
  if (picture.size === 0) throw new Error('the picture is empty');
  return URL.createObjectURL(picture);
}

/** Blocks all input, except for the alert's button. */
function lockInput() {
  const block = (event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  const blockElsewhere = (event) => event.target.closest?.('button') || block(event);
  const blockKeys = (event) => {
    const isPress = [' ', 'Enter'].includes(event.key);
    if (!isPress || !document.activeElement.matches('button')) block(event);
  };
  const refuse = (event) => event.preventDefault();
  const listen = (names, handler) =>
    names.forEach((name) => document.addEventListener(name, handler, { capture: true, passive: false }));
  listen(['keydown', 'keyup'], blockKeys);
  listen(['contextmenu'], block);
  listen(['mousedown', 'touchstart'], blockElsewhere);
  listen(['selectstart', 'dragstart', 'copy', 'paste', 'cut', 'wheel'], refuse);
}
