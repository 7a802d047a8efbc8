'use strict';

// The system's services, which answer with XML.

// The user may not see it: the browser has asked for a name and got none with that right.
class RefusedError extends Error {}

// In a value, the services read XML's entities.
function xmlValue(value) {
  return value.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;');
}

// Each parameter begins with a question mark: "user/values.xml?var=Meter1.VI1?var=Meter1.AI1".
function serviceAddress(path, parameters = []) {
  const query = parameters.map(([name, value]) => `?${name}=${encodeURIComponent(value)}`);
  return `${location.origin}/services/${path}${query.join('')}`;
}

// How far the server's clock is ahead of this device's, which may be wrong.
let clockAhead = 0;

function serverTime() {
  return Date.now() + clockAhead;
}

// A signal that ends a request after so many milliseconds, also in browsers that have none for it.
function within(time) {
  const end = new AbortController();
  setTimeout(() => end.abort(), time);
  return end.signal;
}

let patience = new AbortController();

// Ends all that still waits for an answer.
function dropRequests() {
  patience.abort();
  patience = new AbortController();
}

// The root element of the answer. Without a signal it waits as long as it takes: the user may be
// typing a password.
async function ask(address, signal = patience.signal) {
  const answer = await fetch(address, {cache: 'no-cache', signal});
  if (answer.status === 401) throw new RefusedError(address);
  if (!answer.ok) throw new Error(`${answer.status}: ${address}`);
  clockAhead = Date.parse(answer.headers.get('Date')) - Date.now() || 0;
  const xml = new DOMParser().parseFromString(await answer.text(), 'text/xml');
  if (xml.querySelector('parsererror')) throw new Error(`cut short: ${address}`);
  return xml.documentElement;
}

// The text of the first such child, "" when there is none.
function field(element, name) {
  for (const child of element.children) {
    if (child.localName === name) return child.textContent;
  }
  return '';
}

// Whether everybody may see everything. The browser asks nobody for a name here.
async function isOpenToAll(signal) {
  return (await fetch(serviceAddress('system/status.xml'), {credentials: 'omit', signal})).ok;
}

// Whether the user may read a device. A plain refusal would make the browser forget who he is, for
// all that he may see too; asked like this, the server refuses without one. It also does so when the
// login has grown old, which any other request renews.
async function mayRead(device) {
  const address = serviceAddress('devices/varsSelection.xml',
                                 [['id', xmlValue(device)], ['isApplet', 'true']]);
  const isGranted = async () => (await fetch(address, {signal: patience.signal})).status !== 203;
  if (await isGranted()) return true;
  await ask(serviceAddress('system/status.xml'));
  return isGranted();
}

// Lets the browser ask for a user who may read the device. Tells whether there was none: then the
// browser has forgotten who he was before.
function logInFor(device) {
  return ask(serviceAddress('devices/varsSelection.xml', [['id', xmlValue(device)]]), null)
      .then(() => false, (error) => error instanceof RefusedError);  // it may have no selection
}

// Language, time zone, the system's own texts, and whether it is open to all.
async function readSystem() {
  const information = await ask(serviceAddress('system/information.xml'));
  const code = field(information.querySelector('languages'), 'currentLanguage') || 'en';
  const ids = Object.entries(kSystemTexts);
  const strings = await ask(serviceAddress('system/languageStrings.xml', [
    ['lng', code], ...ids.map(([, id]) => ['id', `IDS_${String(id).padStart(5, '0')}`]),
  ])).catch(() => null);  // it may have no table
  const sent = {};
  for (const string of strings?.querySelectorAll('string') ?? []) {
    const id = Number(field(string, 'id').slice(4));
    sent[ids.find(([, wanted]) => wanted === id)[0]] = field(string, 'text');
  }
  return {
    name: field(information, 'name'), language: code, texts: sent,
    timeZone: field(information, 'olsonTimeZone'), isOpen: await isOpenToAll(),
  };
}

// Devices

// What the configuration says of each device, by its id; good as long as the tree has that mark.
let described = {mark: '', devices: new Map()};

// Type and description are lines of the device's information, known by the ids of their captions.
function describe(device) {
  const lines = new Map();
  for (const line of device.querySelectorAll('info > text')) {
    const value = line.querySelector('textStr ~ textStr');
    lines.set(field(line, 'textId'), value?.textContent ?? '');
  }
  return {
    name: field(device, 'name'),
    about: [lines.get('IDS_00356'), lines.get('IDS_00284')].filter(Boolean).join(', '),
    isLine: field(device, 'type').startsWith('COM_'),
  };
}

// Every connection followed by its devices: {name, about, isLine, state, isBelow}. The state is the
// id of the picture that the program's own windows show.
async function readDevices(signal) {
  const read = (part) => ask(serviceAddress('devices/statusTree.xml', [['info', part]]), signal);
  let tree = await read('VALUES');
  const elements = () => [...tree.querySelectorAll('root > device, root > device > device')];
  const isKnown = (element) => described.devices.has(field(element, 'id'));
  if (field(tree, 'id') !== described.mark || !elements().every(isKnown)) {
    tree = await read('TREEINFO');
    const devices = [...tree.querySelectorAll('devices > device')];
    described = {
      mark: field(tree, 'id'),
      devices: new Map(devices.map((device) => [field(device, 'id'), describe(device)])),
    };
  }
  return elements().filter(isKnown).map((element) => ({
    ...described.devices.get(field(element, 'id')),
    state: field(element, 'imageId'),
    isBelow: element.parentElement.localName === 'device',
  }));
}

// Variables

async function readVariables(device) {
  const root = await ask(serviceAddress('user/varInfo.xml', [['id', xmlValue(device)]]));
  return [...root.children].map((variable) => {
    const id = field(variable, 'id');
    const units = field(variable, 'measureUnits');
    return {
      id,
      code: id.slice(device.length + 1),
      title: field(variable, 'title') || id.slice(device.length + 1),
      isLive: field(variable, 'hasValue') === 'T',
      // As numbers, that is: dates make no curve.
      isStored: field(variable, 'hasLogger') === 'T' && units !== '#DATETIME',
      mode: field(variable, 'sampleMode'),
      units,
      unit: unitText(units, field(variable, 'unitsFactor')),
      decimals: Number(field(variable, 'decimals')),
    };
  });
}


// The server reads no longer addresses; a login repeats them in the same head.
const kLongestAddress = 3000;

// The present values of some variables of a device, by their ids and as the server writes them.
// What has no value now is missing.
async function readValues(device, ids) {
  const addressOf = (wanted) => serviceAddress('user/values.xml', [['onlyKnown', 'true'], ...wanted]);
  let address = addressOf(ids.map((id) => ['var', xmlValue(id)]));
  if (address.length > kLongestAddress) address = addressOf([['id', xmlValue(device)]]);
  const root = await ask(address);
  return new Map([...root.children].map((one) => [field(one, 'id'), field(one, 'value')]));
}

// What was stored of a variable between two times: {period, points: [{time, value}]}, in seconds
// and milliseconds.
async function readRecords(id, begin, end) {
  const root = await ask(serviceAddress('user/records.xml', [
    ['begin', writeStamp(begin)], ['end', writeStamp(end)], ['var', id],
  ]));
  const points = [];
  for (const record of root.getElementsByTagName('record')) {
    const value = record.getElementsByTagName('value')[0];
    if (!value) continue;
    points.push({
      time: readStamp(field(record, 'dateTime')).getTime(), value: Number(value.textContent),
    });
  }
  return {period: Number(field(root, 'period')), points};
}
