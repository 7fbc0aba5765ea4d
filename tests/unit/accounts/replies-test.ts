import { module, test } from 'qunit';
import { clientReply, identityReply, organisationReply, userReply } from 'duru/services/cloud/replies';

module('Replies of a backend that numbers its records', function () {
  test('ids become texts, the rest and the identity for the boxes stay as they came', (assert) => {
    const user = { id: 7, email: 'ada@example.com', auth_token: 'secret', is_admin: true };
    assert.deepEqual(userReply({ user }).user as object, { ...user, id: '7' });
    assert.strictEqual(organisationReply({ organisation: { id: 1 } }).organisation.id, '1');
    const identity = { organisation_id: 1, expires_at: '2030-01-01', re_authenticate_at: '2029-01-01', signature: 'x' };
    assert.deepEqual(identityReply(identity) as object, identity);
    assert.deepEqual(clientReply({ client: { id: 9 } }), { id: '9', auth_token: undefined }, 'without a sync link');
    assert.throws(() => userReply({ user: { ...user, id: null } }), /user\.id/);
  });
});
