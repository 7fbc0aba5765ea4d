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

/** The user may go on typing when the alert appears. No key can confirm it until they have paused for this long. */
const TYPING_MS = 2000;

/** Blocks all input, except for the alert's button. Returns a function to call for each new alert. */
function lockInput() {
  let typingEnds = Infinity;
  const isTyping = (time) => (typingEnds = time + TYPING_MS);
  const expectTyping = () => {
    typingEnds = Infinity;
    // The time begins with the second frame, as that of the button does.
    requestAnimationFrame(() => requestAnimationFrame(() => isTyping(performance.now())));
  };
  const block = (event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  const blockElsewhere = (event) => event.target.closest?.('button') || block(event);
  const blockKeys = (event) => {
    if (event.key.length === 1 && event.key !== ' ') isTyping(event.timeStamp);
    const isPress = [' ', 'Enter'].includes(event.key) && event.timeStamp >= typingEnds;
    if (!isPress || !document.activeElement.matches('button')) block(event);
  };
  const refuse = (event) => event.preventDefault();
  const listen = (names, handler) =>
    names.forEach((name) => document.addEventListener(name, handler, { capture: true, passive: false }));
  listen(['keydown', 'keyup'], blockKeys);
  listen(['contextmenu'], block);
  listen(['mousedown', 'touchstart'], blockElsewhere);
  listen(['selectstart', 'dragstart', 'copy', 'paste', 'cut', 'wheel'], refuse);
  return expectTyping;
}
