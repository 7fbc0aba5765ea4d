import '../app/lib/logger/index.ts';
import { setApplication } from '@ember/test-helpers';
import { setupEmberOnerrorValidation, start } from 'ember-qunit';
import * as QUnit from 'qunit';
import { setup } from 'qunit-dom';
import App from '../app/app.ts';
import type IntlService from '../app/services/intl/index.ts';

setup(QUnit.assert);
setApplication(App.create({ autoboot: false, rootElement: '#ember-testing' }));

// Adds a test which checks that errors in the client aren't swallowed: they must fail the test that causes them.
setupEmberOnerrorValidation();

// Load the texts before the tests begin, as the client does before its first screen.
const { default: texts } = await import('../translations/en-us.json');
App.instanceInitializer({
  name: 'texts',
  initialize: (owner) => (owner.lookup('service:intl') as IntlService).addTranslations('en-us', texts),
});

// Load the files one after the other, so that the tests run in the same order each time.
const tests = import.meta.glob('./{unit,rendering}/**/*-test.{ts,gts}');
for (const load of Object.values(tests)) await load();
start();
