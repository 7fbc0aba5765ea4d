/** Gives every class a static `name` with its original name, because the minifier renames classes. */
export default ({ types: t }) => ({
  visitor: {
    ClassDeclaration(path) {
      const { id, body } = path.node;
      if (!id || body.body.some((m) => t.isClassMethod(m) && m.static && m.key.name === 'name')) return;
      body.body.unshift(
        t.classMethod(
          'get',
          t.identifier('name'),
          [],
          t.blockStatement([t.returnStatement(t.stringLiteral(id.name))]),
          false,
          true,
        ),
      );
    },
  },
});
