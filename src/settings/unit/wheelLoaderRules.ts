/** Expressions of the wheel loader's page, which a configuration can replace. `self` is the view model of the page. */

export const needsReset = `function(){
  var isOld = dateTime && new Date(dateTime).getTime() + 30 * 60000 < new Date().getTime();
  return userName !== self.registration.userName() || !!isOld;
}()`;

/**
 * Shows the ordered granulation.
 *
 * @param takeWeights statements that use the ordered `weight`
 */
const readOrder = (takeWeights: string) => `function(){
  var job = self.groupage.activeData();
  if (!job) return;
  var info = job.target.positionInfo[0];
  var granulation = info && info.getKeyValuePairByKey('Koernung');
  if (granulation) {
    self.selectedGranulation(granulation);
    self.initialGranulation = granulation;
    var item = self.mdMiscItems().filter(function(item){
      var own = item.keyValuePairs.Koernung;
      return item.label === info.getKeyValuePairByKey('Tagesnummer') && own && own.value === granulation;
    })[0];
    if (item) self.viewSelectedMiscItem(item);
  }
  var weight = info ? Number(info.getKeyValuePairByKey('NettoZielgewicht')) : NaN;
  ${takeWeights}
}()`;

/**
 * An ordered weight of 0 is taken over. Only a weight that is not a number, for example because
 * there is no position, leaves both values as they were.
 */
export const startLoading = readOrder(`if (!isNaN(weight)) {
    self.completeVolume(weight);
    self.remainingLoad(weight);
  }`);

/**
 * These statements run inside the function of `readOrder`, which is why they can use `job` and
 * `weight`. With 20 ordered and 5 loaded, 15 remain. Unlike in loading, an ordered weight of 0 is
 * skipped.
 */
export const startUnloading = readOrder(`var loaded = Number(job.target.cargoWeight);
  if (weight) {
    self.completeVolume(weight);
    self.remainingLoad(weight - job.target.cargoWeight);
  }
  if (loaded) self.currentLoad(loaded);`);

/**
 * Needs an active consignment with at least one position, because nothing is checked before the
 * access. The remaining load may become negative, which `wheelLoader` uses to show that the weight
 * is reached.
 */
export const updateLoad = `function(){
  var target = self.groupage.activeData().target;
  var weight = Number(target.positionInfo[0].getKeyValuePairByKey('NettoZielgewicht'));
  if (!isNaN(weight)) self.remainingLoad(weight - target.cargoWeight);
  self.currentLoad(target.cargoWeight);
  self.weighingAmount(self.scaleWeighingAmount());
}()`;

/**
 * Gives HUB once per lift: at F if no timer runs, otherwise at the change from F to W. The second
 * way resets the timer, so evaluating this rule has a side effect.
 */
export const statusOfReading = `function(){
  if (scaleStatus === 'F' && !self.setTimerActive()) return 'HUB';
  if (lastScaleStatus !== 'F' || scaleStatus !== 'W' || !self.setTimerActive()) return '';
  self.resetStatusTimer();
  return 'HUB';
}()`;

/**
 * An object literal indexed by `button`. A button without an entry gives undefined, so a new
 * button with a status needs an entry here.
 */
export const statusOfButton =
  "{startOrder: 'LOAD', releaseOrder: 'FREER', cancelOrder: 'CANR', closeOrder: 'DONER', newOrder: 'DONER'}[button]";

/**
 * Reaching the ordered weight exactly is enough, as 20 - 20 is not above 0. The timer condition is
 * the reverse of the one in `statusOfReading`: F needs the timer active, the change from F to W
 * needs it inactive.
 */
export const isLoaded = `function(){
  var volume = self.completeVolume();
  if (onUpdate || volume <= 0 || volume - self.scaleCurrentLoad() > 0) return false;
  if (scaleStatus === 'F' && timerActive) return true;
  if (lastScaleStatus !== 'F' || scaleStatus !== 'W' || timerActive) return false;
  self.resetStatusTimer();
  return true;
}()`;

/**
 * Closes only on a data update, since `currentLoad` comes from the consignment through
 * `updateLoad`. It takes the scale status from the page, not from an argument.
 */
export const isUnloaded = `function(){
  var volume = self.completeVolume();
  return !!onUpdate && volume > 0 && volume - self.currentLoad() <= 0 && ['W', 'MOXOFL'].indexOf(self.scaleStatus()) >= 0;
}()`;

/**
 * For a manual entry, the entered amount is the number of lifts and the weight is 0. Otherwise it
 * adds one lift with the last weight measured. EDITR replaces the status positions with a single
 * one that holds the chosen granulation and whether it differs from the ordered one.
 */
export const addWeighing = `function(){
  var job = self.groupage.activeData();
  if (status === 'HUB') {
    self.groupage.addKeyValuePairsForItem(job, 'keyValuePairs', {
      num_of_lifts: {type: 'decimal', value: manualShovel ? self.scaleWeighingAmount() : 1},
      lift_weight: {type: 'decimal', value: manualShovel ? 0 : self.scaleLastLiftWeight()}
    });
  }
  var granulation = status === 'EDITR' && self.selectedGranulation();
  if (granulation) {
    var info = self.groupage.createNewPositionInfo('LMS');
    info.keyValuePairs = {
      KoernungDiff: {type: 'boolean', value: granulation !== self.initialGranulation},
      Koernung: {type: 'text', value: granulation}
    };
    job.currentStatus.positionInfo = [info];
  }
}()`;

/** The durations of error and status messages, in milliseconds. */
export const errorTime =
  "['EWA', 'EWI', 'ENA', 'ENI', 'ES', 'ET'].indexOf(scaleStatus) >= 0 ? 5000 : undefined";
export const statusTime = "scaleStatus === 'F' ? 6000 : undefined";

/**
 * Later lines win: the hint to start an order replaces a weighing error, which replaces the other
 * messages. The offline note is added to whichever text remains.
 */
export const statusText = `function(){
  var red = function(text){ return '<font color="red">' + text + '</font>'; };
  var text = self.scaleErrorMessage() || self.scaleStatusMessage();
  if (self.scaleWeightingError()) text = red(self.scaleWeightingError());
  if (self.orderInProgress() === false) text = self.i18nTranslate('wheelLoader.statusStartOrder');
  return 'Status: ' + text + (self.network.isOnline() ? '' : red(' (System Offline)'));
}()`;

/** @param weight an expression */
const withUnit = (weight: string) => `Number(${weight}).toFixed(2) + (self.scaleWeighingUnit() || 't')`;

/**
 * Takes the name of a member, while `missingText` takes a whole expression.
 * `loadedText('currentLoad')` with 20.5 and no unit gives "20.50t".
 */
export const loadedText = (weight: string) => withUnit(`self.${weight}()`);

/** Returns an expression for the missing weight, which is red if there is already too much. */
export const missingText = (weight: string) => `function(){
  var weight = ${weight};
  var text = ${withUnit('weight')};
  return weight < 0 ? '<font color="red">' + text + '</font>' : text;
}()`;

/** Returns an expression for the weight in the shovel, which is green while the shovel can be emptied. */
export const shovelText = (lifts: string) => `function(){
  var text = ${withUnit('self.scaleLoadingShovel()')};
  if (self.scaleStatus() === 'F') text = '<font color="green">' + text + '</font>';
  return text + '      ' + self.${lifts}() + '#';
}()`;
