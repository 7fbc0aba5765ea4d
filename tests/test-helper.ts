import '../app/lib/logger/index.ts';
import { setApplication } from '@ember/test-helpers';
import { setupEmberOnerrorValidation, start } from 'ember-qunit';
import * as QUnit from 'qunit';
import { setup } from 'qunit-dom';
import App from '../app/app.ts';

setup(QUnit.assert);
setApplication(App.create({ autoboot: false, rootElement: '#ember-testing' }));

// A test that leaves something running would show as a fault in the next one.
setupEmberOnerrorValidation();

const tests = import.meta.glob('./{unit,rendering}/**/*-test.{ts,gts}');
await Promise.all(Object.values(tests).map((load) => load()));
start();
