'use strict';

// The present values of one device. An analyser has more than a thousand: what is measured now
// comes first, the phases of a quantity share a line, and long series stay closed until somebody
// opens them.

// "Current demand L2 T1" is the current demand T1 of the phase L2.
const kPhase = /(?:^| )(L1L2L3|L12|L23|L31|L[123]|III)(?= |$)/;
const kPhaseColumns = {L1: 1, L2: 2, L3: 3, III: 4, L12: 1, L23: 2, L31: 3, L1L2L3: 4};
// Lines that differ in a number only, such as the orders of a harmonic, are a series if there are
// that many.
const kSeriesLength = 12;
// Groups are open at first until that many lines are seen.
const kOpenLines = 40;
// Of a value in the table; the curve shows them all.
const kMostDigits = 5, kMostDecimals = 3;
// The page has other places for these.
const kTime = 'VDTTM', kState = 'STATUS';

const kGroups = ['instantaneous', 'exported', 'energy', 'maximum', 'minimum'];

function groupOf(variable) {
  if (/max$/i.test(variable.mode)) return 'maximum';
  if (/min$/i.test(variable.mode)) return 'minimum';
  if (/H[LC]?$/.test(variable.units)) return 'energy';
  return variable.title.endsWith(' -') ? 'exported' : 'instantaneous';
}

// [{title, lines: [{title, unit, cells: [{phase, column, variable}]}]}], the important ones first.
// A cell without a phase has the column 0, and its line to itself.
function groupVariables(variables) {
  const groups = new Map(kGroups.map((name) => [name, {title: text(name), lines: []}]));
  const open = new Map();  // lines that may take another phase
  for (const variable of variables) {
    if (!variable.isLive || variable.code === kTime || variable.code === kState) continue;
    const group = groupOf(variable);
    const phase = kPhase.exec(variable.title)?.[1] ?? '';
    let title = variable.title.replace(kPhase, '').replace(/ -$/, '').trim();
    // Energy and extremes have both directions in one group.
    if (variable.title.endsWith(' -') && group !== 'exported') {
      title += `, ${text('exported').toLocaleLowerCase(language)}`;
    }
    const column = kPhaseColumns[phase] ?? 0;
    const key = [group, title, variable.unit].join('\n');
    let line = open.get(key);
    if (!line || column === 0 || line.cells.some((cell) => cell.column === column)) {
      line = {title, unit: variable.unit, cells: []};
      if (column > 0) open.set(key, line);
      groups.get(group).lines.push(line);
    }
    line.cells.push({phase, column, variable});
  }
  const all = [...groups.values()].flatMap(splitSeries).filter((group) => group.lines.length > 0);
  return [...all.filter((group) => !group.isSeries), ...all.filter((group) => group.isSeries)];
}

// The group without its long series, and a group for each of these.
function splitSeries(group) {
  const series = new Map();
  for (const line of group.lines) {
    const name = line.title.replace(/\d+/, '#');
    series.set(name, [...series.get(name) ?? [], line]);
  }
  const long = [...series].filter(([name, lines]) => {
    return name.includes('#') && lines.length >= kSeriesLength;
  });
  const taken = new Set(long.flatMap(([, lines]) => lines));
  const titleOf = (name, lines) => {
    const [first, last] = [lines[0], lines.at(-1)].map((line) => /\d+/.exec(line.title)[0]);
    return name.replace('#', `${first} – ${last}`);
  };
  return [
    {title: group.title, lines: group.lines.filter((line) => !taken.has(line))},
    ...long.map(([name, lines]) => ({title: titleOf(name, lines), lines, isSeries: true})),
  ];
}

// A value, as the services write it, with all its decimals.
function valueText(variable, value) {
  if (value === undefined || value === '') return '–';
  if (variable.units === '#DATETIME') return dateAndTime(readStamp(value));
  // A camera's value is a picture.
  return Number.isNaN(Number(value)) ? '–' : number(Number(value), variable.decimals);
}

// The same with no more digits than can be read at a glance. Counters keep theirs: people watch
// them move.
function shortValueText(variable, value) {
  if (variable.mode === 'differential') return valueText(variable, value);
  const whole = Math.trunc(Math.abs(value)).toString().length;
  const room = Math.min(Math.max(kMostDigits - whole, 0), kMostDecimals);
  return valueText({...variable, decimals: Math.min(variable.decimals, room)}, value);
}

class ValueTable {
  // `onShow` is called when a group is opened.
  constructor(onShow) {
    this.onShow = onShow;
    this.place = document.getElementById('value-groups');
    this.search = document.getElementById('value-search');
    this.notice = document.getElementById('values-notice');
    this.logIn = document.getElementById('device-log-in');
    this.keys = new ArrowKeys(this.place);
    this.search.addEventListener('input', () => this.filter());
    this.clear();
  }

  // Empty, until the variables are known.
  clear() {
    this.cells = new Map();  // by the variable's id
    this.groups = [];
    this.chosen = null;
    this.place.replaceChildren();
    this.search.hidden = this.notice.hidden = this.logIn.hidden = true;
  }

  // The user may not see the values.
  refuse() {
    this.clear();
    setText(this.notice, text('deviceRefused'));
    this.notice.hidden = this.logIn.hidden = false;
  }

  show(device, variables) {
    this.clear();
    let lines = 0;
    this.groups = groupVariables(variables).map((group) => {
      const isOpen = lines === 0 || (!group.isSeries && lines + group.lines.length <= kOpenLines);
      if (isOpen) lines += group.lines.length;
      return this.build(device, group, isOpen);
    });
    this.place.replaceChildren(...this.groups.map((group) => group.element));
    this.search.hidden = this.cells.size < kSeriesLength;
    this.search.value = '';
    this.filter();
  }

  build(device, group, isOpen) {
    const lines = group.lines.map((line) => {
      const cells = line.cells.map((cell) => this.buildCell(device, line, cell));
      const made = element('li', {class: line.cells[0].column ? 'phases' : 'single'},
                           element('span', {class: 'quantity'}, line.title), ...cells,
                           element('span', {class: 'unit'}, line.unit));
      return {element: made, words: plain(`${line.title} ${line.unit}`)};
    });
    const list = (kind) => element('ul', {class: kind}, ...lines.map((line) => line.element)
        .filter((line) => line.classList.contains(kind)));
    const made = element('details', {class: 'group'},
                         element('summary', {}, element('h4', {}, group.title)),
                         list('phases'), list('single'));
    const ids = group.lines.flatMap((line) => line.cells.map((cell) => cell.variable.id));
    const built = {element: made, lines, ids, isOpen};
    made.open = isOpen;
    made.addEventListener('toggle', () => {
      if (!this.search.value) built.isOpen = made.open;  // else the search has opened it
      this.keys.stopAt(null);
      if (made.open) this.onShow();
    });
    return built;
  }

  // What has records leads to their curve.
  buildCell(device, line, {phase, column, variable}) {
    const value = element('span', {class: 'value'}, '–');
    const parts = [
      element('span', {class: 'unseen'}, `${line.title} `),
      element('span', {class: 'phase'}, phase), ' ', value,
    ];
    const cell = variable.isStored
      ? element('a', {href: pageAddress(device, variable.code), tabindex: -1}, ...parts)
      : element('span', {}, ...parts);
    cell.classList.add('cell', `column-${column}`);
    this.cells.set(variable.id, {element: cell, value, variable});
    return cell;
  }

  // The variables of the open groups: all that can be read, copied or printed.
  shownIds() {
    return this.groups.filter((group) => group.element.open).flatMap((group) => group.ids);
  }

  // Values by id. What has none does not keep its old one, nor does what was not asked for.
  update(values) {
    for (const [id, cell] of this.cells) {
      setText(cell.value, shortValueText(cell.variable, values.get(id)));
    }
  }

  // Marks the variable whose curve is shown.
  choose(id) {
    this.cells.get(this.chosen)?.element.removeAttribute('aria-current');
    this.chosen = id;
    this.cells.get(id)?.element.setAttribute('aria-current', 'true');
  }

  filter() {
    const typed = this.search.value;
    const isWanted = searchFor(typed);
    let shown = 0;
    for (const group of this.groups) {
      let left = 0;
      for (const line of group.lines) {
        line.element.hidden = !isWanted(line.words);
        left += !line.element.hidden;
      }
      group.element.hidden = left === 0;
      group.element.open = typed !== '' || group.isOpen;
      shown += left;
    }
    this.notice.hidden = shown > 0;
    setText(this.notice, text(typed ? 'noMatch' : 'noValues'));
    this.keys.stopAt(null);
  }
}
