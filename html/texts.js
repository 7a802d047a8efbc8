'use strict';

// What the page says, and how it writes numbers and times: in the language of the system.

// Texts that the system has itself, by their numbers in its language tables.
const kSystemTexts = {
  devices: 223,
  instantaneous: 138,
  exported: 32270,
  energy: 181,
  maximum: 184,
  minimum: 185,
};

// All others. A language that is not here reads English.
const kOwnTexts = {
  en: {
    devices: 'Devices',
    instantaneous: 'Instantaneous',
    exported: 'Exported',
    energy: 'Energy',
    maximum: 'Maximum',
    minimum: 'Minimum',
    values: 'Present values',
    searchDevice: 'Find a device',
    searchValue: 'Find a value',
    noMatch: 'Nothing matches.',
    chooseDevice: 'Choose a device.',
    noDevices: 'No devices are configured.',
    noValues: 'This device has no values.',
    connecting: 'Connecting…',
    connected: 'Connected',
    lost: 'Connection lost. Trying again…',
    loginNeeded: 'The system shows its devices to its users only.',
    logIn: 'Log in',
    deviceRefused: 'You have no right to see this device.',
    goneDevice: 'This device does not exist any more.',
    faults: 'Faults: %s',
    noFaults: 'No faults',
    lastReading: 'last reading %s',
    lastDay: '%s, last 24 hours',
    loading: 'Reading the records…',
    noRecords: 'Nothing was stored in the last 24 hours.',
    summary: 'Minimum %s, average %s, maximum %s',
    sum: 'Total %s',
    communicating: 'Communicating',
    starting: 'Starting',
    transferring: 'Downloading data',
    notOpen: 'Connection not open',
    noCommunication: 'No communication',
    warning: 'Communicating, with a warning',
    faultBelow: 'A device has a fault',
    wrongPhases: 'Negative power in a phase',
    wrongVersion: 'Unsupported version',
    cardError: 'Memory card error',
    stopped: 'Stopped',
  },
  es: {
    devices: 'Equipos',
    instantaneous: 'Instantáneo',
    exported: 'Exportada',
    energy: 'Energía',
    maximum: 'Máximo',
    minimum: 'Mínimo',
    values: 'Valores actuales',
    searchDevice: 'Buscar un equipo',
    searchValue: 'Buscar un valor',
    noMatch: 'No hay coincidencias.',
    chooseDevice: 'Elija un equipo.',
    noDevices: 'No hay equipos configurados.',
    noValues: 'Este equipo no tiene valores.',
    connecting: 'Conectando…',
    connected: 'Conectado',
    lost: 'Conexión perdida. Reintentando…',
    loginNeeded: 'El sistema muestra sus equipos solo a sus usuarios.',
    logIn: 'Identificarse',
    deviceRefused: 'No tiene permiso para ver este equipo.',
    goneDevice: 'Este equipo ya no existe.',
    faults: 'Fallos: %s',
    noFaults: 'Sin fallos',
    lastReading: 'última lectura %s',
    lastDay: '%s, últimas 24 horas',
    loading: 'Leyendo los registros…',
    noRecords: 'No se ha guardado nada en las últimas 24 horas.',
    summary: 'Mínimo %s, media %s, máximo %s',
    sum: 'Total %s',
    communicating: 'Comunicando',
    starting: 'Inicializando',
    transferring: 'Descargando datos',
    notOpen: 'Conexión no abierta',
    noCommunication: 'Sin comunicación',
    warning: 'Comunicando, con un aviso',
    faultBelow: 'Un equipo tiene un fallo',
    wrongPhases: 'Potencia negativa en una fase',
    wrongVersion: 'Versión no admitida',
    cardError: 'Error de la tarjeta de memoria',
    stopped: 'Parado',
  },
};

const texts = {};
let language = 'en';
let timeZone = 'UTC';  // the plant's

// The texts of a language, and over them those that the system sent: {devices: 'Devices', ...}.
function useLanguage(code, fromSystem = {}) {
  language = code;
  document.documentElement.lang = code;
  Object.assign(texts, kOwnTexts.en, kOwnTexts[code], fromSystem);
  for (const element of document.querySelectorAll('[data-text]')) {
    element.textContent = text(element.dataset.text);
  }
  for (const element of document.querySelectorAll('[data-hint]')) {
    element.placeholder = text(element.dataset.hint);
    element.setAttribute('aria-label', element.placeholder);
  }
}

// The system names no zone when its computer runs in UTC.
function useTimeZone(name) {
  try {
    new Intl.DateTimeFormat('en', {timeZone: name || 'UTC'});
    timeZone = name || 'UTC';
  } catch {
    timeZone = undefined;  // unknown to this browser, which takes its own
  }
}

// A text, with its "%s" filled in order.
function text(name, ...values) {
  return texts[name].replace(/%s/g, () => values.shift());
}

// For comparing what people type: without case and accents.
function plain(words) {
  return words.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();
}

// Tells of texts from plain() whether each of the typed words occurs in them.
function searchFor(typed) {
  const words = plain(typed).split(/\s+/);
  return (where) => words.every((word) => where.includes(word));
}

// Numbers

const formats = new Map();
function cachedFormat(Kind, options) {
  const key = language + timeZone + JSON.stringify(options);
  if (!formats.has(key)) formats.set(key, new Kind(language, options));
  return formats.get(key);
}

function number(value, decimals) {
  const digits = Math.max(0, Math.min(decimals, 20));
  return cachedFormat(Intl.NumberFormat, {
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  }).format(value);
}

const kUnits = {
  '#V': 'V', '#A': 'A', '#VA': 'VA', '#W': 'W', '#VARL': 'varL', '#VARC': 'varC', '#PF': '',
  '#HZ': 'Hz', '#PERCENT': '%', '#WH': 'Wh', '#VARLH': 'varLh', '#VARCH': 'varCh', '#DATETIME': '',
  '#MONETARY': '', '#VAH': 'VAh', '#SECONDS': 's', '#WA': 'Wa',
};
const kPrefixes = {'3': 'k', '6': 'M', '-3': 'm', '-6': 'µ'};

// The unit as people read it; one that the user made up stands as it is.
function unitText(code, factor) {
  if (!(code in kUnits)) return code;
  return kUnits[code] && (kPrefixes[factor] ?? '') + kUnits[code];
}

const withUnit = (value, unit) => (unit ? `${value} ${unit}` : value);

// Times

// The services write 5 March 2024, 14:30:05 as "05032024143005".
function readStamp(digits) {
  const [, day, month, year, ...time] = /^(\d\d)(\d\d)(\d{4})(\d\d)(\d\d)(\d\d)/.exec(digits);
  return new Date(Date.UTC(year, month - 1, day, ...time));
}

function writeStamp(date) {
  const [year, month, day, ...time] = date.toISOString().match(/\d+/g);
  return day + month + year + time.slice(0, 3).join('');
}

const kClock = {hour: '2-digit', minute: '2-digit', hourCycle: 'h23'};

function time(date) {
  return cachedFormat(Intl.DateTimeFormat, {...kClock, timeZone}).format(date);
}

// For what is in the plant's time already, as values are; without the date when that is today's.
function dateAndTime(local) {
  const day = (date, zone) =>
    cachedFormat(Intl.DateTimeFormat, {dateStyle: 'medium', timeZone: zone}).format(date);
  const clock = cachedFormat(Intl.DateTimeFormat, {...kClock, second: '2-digit', timeZone: 'UTC'});
  const date = day(local, 'UTC') === day(new Date(), timeZone) ? '' : `${day(local, 'UTC')} `;
  return date + clock.format(local);
}
