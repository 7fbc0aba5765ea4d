/*
 * Tells the client's page when the user has clicked or closed one of its system notifications. A click also brings the
 * page forward.
 */
const channel = new BroadcastChannel('duru-app-service-worker');

self.addEventListener('install', () => self.skipWaiting());
self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()));

async function bringPageForward() {
  const [page] = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  await page?.focus();
}

self.addEventListener('notificationclick', (event) => {
  const { action, notification } = event;
  notification.close();
  // A click on the notice itself, beside its buttons, only brings the page forward.
  const message = action
    ? { type: 'notificationActionClick', data: { tag: notification.tag, action } }
    : { type: 'notificationClose', data: { tag: notification.tag } };
  channel.postMessage({ type: 'notificationClick' });
  channel.postMessage(message);
  event.waitUntil(bringPageForward());
});

self.addEventListener('notificationclose', ({ notification }) => {
  channel.postMessage({ type: 'notificationClose', data: { tag: notification.tag } });
});
