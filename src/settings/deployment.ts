/** Addresses of whoever runs the app. A configuration can replace every setting that is made of them. */
export const deployment = {
  backendUrl: 'https://backend.example/DataServices/',
  /** Knows the back-end of every device that is set up by a PIN. */
  stagingUrl: 'https://staging.example/central/api',
  supportEmail: 'support@backend.example',
  productSite: 'https://www.product.example/',
  privacyStatement: 'https://www.product.example/privacy',
  terms: { german: 'https://www.maker.example/de/agb', english: 'https://www.maker.example/en/terms' },
  /** Brings the driver back from another app. */
  returnLink: 'driver-app://return?noReload=true',
  makerNews: 'https://www.maker.example/news',
  telematicsMagazine: 'https://www.magazine.example/',
};
