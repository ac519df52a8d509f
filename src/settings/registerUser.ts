/*
 * Supplies the settings for logging a user on and off, with the footer for the user name preview
 * and the parameters of a truck check that is switched off here.
 */
import { backEntry, cancelEntry, emptyEntry, footer, okEntry } from './builders/footer';
import { truckCheck } from './builders/vehicleCheckMenu';

/**
 * The two date formats differ on purpose of their source: master data has '1990-12-31' where the
 * user types '31.12.1990'. `checkConditionLeaveDirect` calls itself, so it yields a boolean and
 * not a function.
 */
export const registerUser = () => ({
  autoLogOffUser: true,
  inactivityLogOffTimeout: 0, // minutes, 0: off
  restartAfterLogout: false,
  restartAfterChanged: false,
  logoutOnRestart: false,
  userVisible: true,
  userEditable: true,
  loginVerificationVisible: true,
  usePersonnelNumber: true,
  showMasterDataUserList: false,
  previewUserName: true,
  confirmUserUnregistration: false,
  showRegisterSuccess: false,
  checkConditionLeaveDirect: "function(){return self.registration.userName() !== '';}()",
  footerEntriesPreviewUserName: footer(backEntry(), emptyEntry(), cancelEntry(), okEntry()),
  masterDataBirthdayFormat: 'YYYY-MM-DD',
  verificationInputFormat: 'DD.MM.YYYY',
  followWorkflow: [],
  vehicleCheck: {
    enable: false,
    getLastVehicleCheck: false,
    condition: "'checkReminder'",
    callParams: truckCheck('no'),
  },
});
