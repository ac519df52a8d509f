const once = (functionName: string, text: string) => ({
  functionName,
  function: text,
  executeOnlyOnce: 'true',
  useGroupageData: '',
  workflow: '',
  callParams: '',
});

/** Functions by name; `self` is the view model of the screen that calls one. */
export const executeFunction = () => ({
  entries: [
    once('Geofence Allowe TourEnde', 'self.groupage.tourState() === 100 && self.groupage.setTourState(101)'),
    once('Geofence Reset TourEnde', 'self.groupage.tourState() === 101 && self.groupage.setTourState(100)'),
    once('ActivityTourDone', "self.saveActivityStatus('TD')"),
    once('PlaySound', "self.playAudio('popup')"),
  ],
});
