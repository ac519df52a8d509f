/*
 * Supplies the settings for confirming a tour and the vehicle details for its signature.
 * `vehicleOfTour` inserts a member name into source code, so one function yields two expressions.
 */
import { notesButtons } from '../builders/footer';
import { noText } from '../builders/values';

/** Returns a member of the first vehicle for which the tour was planned. */
const vehicleOfTour = (member: 'vehicleRegNo' | 'vehicleSymbolicName') => `function(){
  var tour = self.groupage.data().process()[0];
  var vehicle = tour && tour.target.vehicleList[0];
  return vehicle ? vehicle.${member} : '';
}()`;

/**
 * Both vehicle expressions use the first process and its first vehicle, and give an empty text if
 * there is neither.
 */
export const processConfirm = () => ({
  executeForCheckpoints: [] as string[],
  proCfmStatus: 'CFM',
  ...noText('checkConditionCallProcess', 'checkConditionCallSignature'),
  vehicleRegNoForSignature: vehicleOfTour('vehicleRegNo'),
  vehicleSymbolicNameForSignature: vehicleOfTour('vehicleSymbolicName'),
  registration: 'true',
  signatureSumTemplate: 'masterData/templates/signature/processConfirmSignatureSum',
  notes: notesButtons(),
});
