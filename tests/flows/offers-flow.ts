import {
  button,
  enterRoom,
  expect,
  LAPTOP,
  logIn,
  logOut,
  PHONE,
  shareButton,
  signIn,
  test,
  ZOOMED,
} from './client.ts';

test('a tip that was put off comes back after midnight, a closed one never', async ({ page, backend, box }) => {
  void box;
  const text = 'Read [more|https://duru.example/tips] about it.';
  backend.state.data.nudges.push({ id: '7', title: 'Split the display', text, url: '/pictures/nudge.svg' });
  await page.clock.setFixedTime('2026-12-10T22:00:00');
  await enterRoom(page);
  const tip = page.getByRole('complementary', { name: 'Split the display' });
  await expect(tip).toContainText('Read more about it.');
  await button(page, 'Nudge Deferred').click();
  await expect(tip).toBeHidden();
  await page.reload();
  await expect(shareButton(page)).toBeVisible();
  await expect(tip).toBeHidden();

  await page.clock.setFixedTime('2026-12-11T07:00:00');
  await page.reload();
  await button(page, 'Nudge Complete').click();
  await expect.poll(() => backend.state.data.closedNudges).toMatchObject([{ id: '7' }]);
  await page.reload();
  await expect(shareButton(page)).toBeVisible();
  await expect(tip).toBeHidden();
});

test('a long share brings the survey; another frame’s message does not', async ({ page, backend, box }) => {
  await backend.change('organisations', '1', { asknicely_min_share_seconds: 0, enable_asknicely: true });
  await enterRoom(page);
  await shareButton(page).click();
  // The client asks for feedback only after a share that a display has shown.
  await expect.poll(() => box.room.displays.some(({ data }) => data.ready)).toBe(true);
  await page.getByRole('button', { name: 'Stop', exact: true }).first().click();
  // The survey's page loads late, and another sender claims that it is there.
  backend.faults.set({ path: 'GET asknicely', delay: 2000 });
  const panel = page.getByText('We would love your feedback!');
  await page.evaluate(() => window.postMessage({ key: 'conversation_loaded' }, '*'));
  await expect(panel).toBeInViewport();
  await page.setViewportSize(ZOOMED);
  await expect(button(page, 'Close Dialog')).toBeInViewport({ ratio: 1 });
  await page.frameLocator('iframe[title="We would love your feedback!"]').getByRole('button', { name: '10' }).click();
  await expect(panel).toBeHidden();
});

test('the introduction shows once for each version, and later for whoever wants', async ({ page, backend, box }) => {
  void box;
  await backend.change('organisations', '1', { enable_onboarding: true });
  await enterRoom(page);
  const introduction = page.getByLabel('OnboardingDialog');
  await button(page, 'Onboarding Remind Me Later').click();
  await expect(introduction).toBeHidden();
  await page.reload();
  await expect(introduction.getByRole('heading', { name: 'Welcome to a new way of teaching.' })).toBeVisible();
  await expect
    .poll(() =>
      introduction
        .locator('video')
        .first()
        .evaluate((video: HTMLVideoElement) => video.currentTime),
    )
    .toBeGreaterThan(0);
  const next = introduction.getByRole('button', { name: 'Next' });
  await page.setViewportSize(ZOOMED);
  await expect(next).toBeInViewport({ ratio: 1 });
  await page.setViewportSize(PHONE);
  for (let page_ = 1; page_ <= 4; page_++) {
    await expect(next).toBeInViewport({ ratio: 1 });
    await next.click(); // the last time, the button ends the introduction
  }
  await expect(introduction).toBeHidden();
  await page.reload();
  await expect(shareButton(page)).toBeVisible();
  await expect(introduction).toBeHidden();
});

test('the banner for the desktop application follows its switch, and stays away when told so', async ({
  page,
  backend,
}) => {
  const banner = page.getByText('Download the Duru Desktop App to take advantage');
  await backend.change('organisations', '1', { enable_pwa_banner: false });
  await signIn(page);
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  await expect(banner).toBeHidden();
  await backend.change('organisations', '1', { enable_pwa_banner: true });
  await expect(banner).toBeVisible();
  await page.setViewportSize({ width: 960, height: 400 });
  await expect(page.getByText('Science Wing'), 'the rooms come first').toBeInViewport({ ratio: 1 });
  await page.setViewportSize(LAPTOP);
  await button(page, 'Notification Dont Show Again').click();
  await expect(banner).toBeHidden();
  await logOut(page);
  await logIn(page, 'amira@harbourview.example');
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  await expect(banner).toBeHidden();
});
