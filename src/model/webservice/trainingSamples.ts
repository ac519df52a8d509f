/** Samples that replace the back-end's answers in training mode. */

export const sampleGates = [
  { Name: 'Gate1', No: '12345' },
  { Name: 'Gate2', No: '67890' },
];

export const sampleEndpoints = ['Prod', 'Test'].map((kind) => ({
  Id: `SAMPLEHOST_${kind.toUpperCase()}`,
  Provider: `SAMPLEHOST ${kind}`,
}));

/**
 * `acquire` applies to the image alone; the remark is optional in each status.
 */
const status = (text: string, acquire: 'optional' | 'mandatory') => ({
  base: {},
  flags: { image: { acquire, rule: 'damage' }, remark: 'optional' },
  inheritance: {},
  server: { flags: {} },
  text,
  buttonCaption: text,
  buttonSubCaption: text,
});

/**
 * One object serves as both the default and status 1, so a change to it shows in both places.
 */
const intact = status('Packstück OK', 'optional');

/**
 * Only damage (status 2) makes the image mandatory; a missing package (5) leaves it optional.
 */
export const sampleStatuses = {
  GROUPAGE_SERVICE_LOAD: {
    UNIT: {
      default: { 1: intact },
      status: {
        1: intact,
        2: status('Packstück beschädigt', 'mandatory'),
        5: status('Packstück fehlt', 'optional'),
      },
    },
  },
};
