/*
 * Asks for the user name and password of the network's proxy. The desktop shell opens this page in a window of its own,
 * takes both and closes the window.
 */
const host = globalThis.duruHost?.proxy;
const { username, password } = document.forms[0].elements;

const asked = new Map(
  location.hash
    .slice(1)
    .split('&')
    .map((pair) => {
      const [key] = pair.split('=', 1);
      return [key, pair.slice(key.length + 1)]; // the value can contain "=", too
    }),
);
const read = (key) => asked.get(key) ?? '';

document.getElementById('prompt').textContent =
  `Please enter a username and password for "${read('realm')}" at ${read('host')}:${read('port')}`;
username.value = read('username');
password.value = read('password');
(username.value ? password : username).focus();

document.forms[0].addEventListener('submit', (event) => {
  event.preventDefault();
  void host?.setProxy(username.value, password.value);
});

addEventListener('keyup', ({ altKey, ctrlKey, keyCode }) => {
  if (ctrlKey && altKey && keyCode === 220) void host?.openDevTools(); // 220 is the key with the backslash
});
