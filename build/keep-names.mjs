/** Gives every class its own name as a value, since the bundler's minifier renames classes. */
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
