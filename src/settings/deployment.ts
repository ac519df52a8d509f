/** Addresses of the company that runs the app. A configuration can replace every setting that contains them. */
export const deployment = {
  backendUrl: 'https://backend.example/DataServices/',
  /** This server knows the back-end of every device that is set up with a PIN. */
  stagingUrl: 'https://staging.example/central/api',
  supportEmail: 'support@backend.example',
  productSite: 'https://www.product.example/',
  privacyStatement: 'https://www.product.example/privacy',
  terms: { german: 'https://www.maker.example/de/agb', english: 'https://www.maker.example/en/terms' },
  /** The link with which other apps return to this one. */
  returnLink: 'driver-app://return?noReload=true',
  makerNews: 'https://www.maker.example/news',
  telematicsMagazine: 'https://www.magazine.example/',
};
