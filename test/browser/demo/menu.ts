const entry = (caption: string, result: string, enable = 'true') => ({
  caption: `'${caption}'`,
  click: `function () { $root.step('${result}') }`,
  enable,
});

/** The menu of the demo. Its texts are expressions, which the template binds. */
export const menu = {
  caption: "'Walk around the lorry'",
  entries: [
    entry('Check the lights', 'lights'),
    entry('Note a remark', 'remark'),
    entry('Finish the check', 'finish'),
    entry('Throw the remark away', 'forget', "$root.remark() !== 'none'"),
  ],
};
