'use strict';

// One variable over the last 24 hours, from its stored records.

const kHour = 3600 * 1000, kDay = 24 * kHour;
// An upright sheet's, in points of the screen.
const kSheetWidth = 680;
const kTop = 10, kRight = 12, kBottom = 24, kDigitWidth = 7;

// The step of a scale with at most `count` parts: 1, 2 or 5 times a power of ten.
function scaleStep(span, count) {
  const least = span / count;
  const power = 10 ** Math.floor(Math.log10(least));
  return power * ([1, 2, 5].find((step) => step * power >= least) ?? 10);
}

// Where the scale of some values begins and ends, and the marks on it. It shows zero when that is
// near.
function valueScale(values, count) {
  let low = values.reduce((a, b) => Math.min(a, b), Infinity);
  let high = values.reduce((a, b) => Math.max(a, b), -Infinity);
  if (low > 0 && low < high / 2) low = 0;
  if (high < 0 && high > low / 2) high = 0;
  if (high - low < 1e-9 * Math.abs(high) || high === low) {
    const around = Math.abs(high) / 100 || 1;
    low -= around;
    high += around;
  }
  const step = scaleStep(high - low, count);
  const first = Math.floor(low / step + 1e-9), last = Math.ceil(high / step - 1e-9);
  const marks = Array.from({length: last - first + 1}, (_, i) => (first + i) * step);
  const decimals = Math.max(0, -Math.floor(Math.log10(step) + 1e-9));
  return {low: marks[0], high: marks.at(-1), marks, decimals};
}

// Whole hours of the plant's clock, a step apart.
function hourMarks(begin, end, step) {
  const format = cachedFormat(Intl.DateTimeFormat, {
    hour: 'numeric', minute: 'numeric', hourCycle: 'h23', timeZone,
  });
  const marks = [];
  const quarter = kDay / 96;  // some zones are a part of an hour off
  for (let time = Math.ceil(begin / quarter) * quarter; time <= end; time += quarter) {
    const [hour, minute] = format.format(time).split(':').map(Number);
    if (minute === 0 && hour % step === 0) marks.push(time);
  }
  return marks;
}

// The points in pieces without a gap. A gap is long beside the distances of the records around it:
// the save period may have changed during the day.
function splitRuns(points, period) {
  const distance = (i) => (points[i]?.time - points[i - 1]?.time) || Infinity;
  const runs = [];
  for (const [i, point] of points.entries()) {
    // One of two: the other may be a gap itself.
    const before = i > 1 ? Math.min(distance(i - 1), distance(i - 2)) : distance(i + 1);
    const after = points[i + 1] ? Math.min(distance(i + 1), distance(i + 2)) : period;
    const usual = Math.max(...[before, after].filter(Number.isFinite));
    if (i === 0 || distance(i) > 2.5 * usual) runs.push([]);
    runs.at(-1).push(point);
  }
  // How long each record counts: until the next one, the last of a piece as long as that before it.
  for (const run of runs) {
    for (const [i, point] of run.entries()) {
      point.span = run[i + 1] ? run[i + 1].time - point.time : run[i - 1]?.span ?? period;
    }
  }
  return runs;
}

class Curve {
  constructor() {
    this.section = document.getElementById('curve');
    this.title = document.getElementById('curve-title');
    this.reading = document.getElementById('curve-reading');
    this.area = document.getElementById('curve-area');
    this.summary = document.getElementById('curve-summary');
    new ResizeObserver(() => this.draw()).observe(this.area);
    addEventListener('beforeprint', () => this.draw(kSheetWidth));
    addEventListener('afterprint', () => this.draw());
    this.area.addEventListener('pointermove', (event) => this.pointAt(event));
    this.area.addEventListener('pointerdown', (event) => this.pointAt(event));
    this.area.addEventListener('pointerleave', () => this.read(null));
    this.area.addEventListener('blur', () => this.read(null));
    this.area.addEventListener('keydown', (event) => this.move(event));
  }

  // Shows a variable of readVariables, or nothing.
  async show(variable) {
    this.variable = variable;
    this.section.hidden = !variable;
    this.points = [];
    this.runs = [];
    this.at = null;
    this.readUntil = 0;
    if (!variable) return;
    this.isCounter = variable.mode === 'differential';
    setText(this.title, text('lastDay', variable.title));
    setText(this.summary, text('loading'));
    this.area.hidden = false;
    setText(this.reading, '');
    this.draw();
    await this.refresh();
  }

  // Adds what was stored since.
  async refresh() {
    const {variable} = this;
    if (!variable || Date.now() < this.readUntil) return;
    const begin = this.points.at(-1)?.time ?? serverTime() - kDay - kHour;
    const {period, points} = await readRecords(variable.id, new Date(begin),
                                               new Date(serverTime() + 1000));
    if (variable !== this.variable) return;
    this.period = period * 1000;
    this.readUntil = Date.now() + Math.max(this.period, 30000);
    // A counter's record belongs to the period that it begins.
    const reach = this.isCounter ? this.period : 0;
    this.points = this.points.filter((point) => point.time < begin).concat(points)
        .filter((point) => point.time + reach > serverTime() - kDay);
    this.runs = splitRuns(this.points, this.period);
    // The newest one was read again.
    this.at = this.points.find((point) => point.time === this.at?.time) ?? null;
    this.summarise();
    this.draw();
  }

  summarise() {
    this.area.hidden = this.points.length === 0;
    const values = this.points.map((point) => point.value);
    const sum = values.reduce((a, b) => a + b, 0);
    const written = (value) => withUnit(shortValueText(this.variable, value), this.variable.unit);
    if (values.length === 0) {
      setText(this.summary, text('noRecords'));
    } else if (this.isCounter) {
      setText(this.summary, text('sum', written(sum)));
    } else {
      const time = this.points.reduce((total, point) => total + point.span, 0);
      const mean = this.points.reduce((total, {value, span}) => total + value * span / time, 0);
      const low = values.reduce((a, b) => Math.min(a, b));
      const high = values.reduce((a, b) => Math.max(a, b));
      setText(this.summary,
              text('summary', written(low), written(mean), written(high)));
    }
  }

  // Drawing

  // As wide as its place, or as the sheet on which it will be printed.
  draw(width = this.area.clientWidth) {
    const {clientHeight: height} = this.area;
    if (!this.variable || !height) return;
    const end = serverTime(), begin = end - kDay;
    const bottom = height - kBottom;
    const values = this.points.map((point) => point.value);
    if (this.isCounter) values.push(0);
    const scale = valueScale(values.length ? values : [0, 1], Math.max(2, Math.floor(height / 50)));
    const labels = scale.marks.map((mark) => number(mark, scale.decimals));
    const left = 16 + kDigitWidth * Math.max(...labels.map((words) => words.length));
    const right = width - kRight;
    this.x = (time) => left + Math.max(0, time - begin) / kDay * (right - left);
    this.y = (value) =>
      bottom - (value - scale.low) / (scale.high - scale.low) * (bottom - kTop);

    const svg = drawing('svg', {
      width, height, viewBox: `0 0 ${width} ${height}`, 'aria-hidden': 'true',
    });
    const label = (x, y, anchor, words) =>
      svg.append(drawing('text', {x, y, 'text-anchor': anchor}, words));
    for (const [i, mark] of values.length ? scale.marks.entries() : []) {
      const y = Math.round(this.y(mark)) + 0.5;
      svg.append(drawing('path', {class: 'grid', d: `M${left} ${y}H${right}`}));
      label(left - 8, y + 4, 'end', labels[i]);
    }
    for (const mark of hourMarks(begin, end, width < 500 ? 6 : 3)) {
      const x = Math.round(this.x(mark)) + 0.5;
      svg.append(drawing('path', {class: 'grid', d: `M${x} ${kTop}V${bottom}`}));
      if (x < width - 20) label(x, height - 6, 'middle', time(mark));
    }
    this.drawLine(svg, scale);
    this.pointer = drawing('g', {class: 'pointer'});
    svg.append(this.pointer);
    this.area.replaceChildren(svg);
    this.read(this.at);
  }

  // The ground is filled where it means zero.
  drawLine(svg, scale) {
    const {runs} = this;
    const paths = runs.map((run) => this.linePath(run));
    if (scale.low <= 0 && scale.high >= 0) {
      const zero = this.y(0).toFixed(1);
      const filled = paths.map((path, i) => {
        return `${path}V${zero}H${this.x(runs[i][0].time).toFixed(1)}Z`;
      });
      svg.append(drawing('path', {class: 'fill', d: filled.join('')}));
    }
    svg.append(drawing('path', {class: 'line', d: paths.join('')}));
  }

  // A counter's increase belongs to a whole period, a measured value to its time.
  linePath(run) {
    const path = run.map((point, i) => {
      const x = this.x(point.time).toFixed(1), y = this.y(point.value).toFixed(1);
      if (this.isCounter) return `${i ? 'H' : 'M'}${x}${i ? 'V' : ' '}${y}`;
      return `${i ? 'L' : 'M'}${x} ${y}`;
    });
    const last = run.at(-1);
    // Of a single value, at least a dot is seen.
    const end = this.isCounter ? this.x(last.time + last.span) : this.x(last.time) + 1;
    return `${path.join('')}H${end.toFixed(1)}`;
  }

  // Reading a value off the curve

  pointAt(event) {
    if (!this.points.length) return;
    const x = event.clientX - this.area.getBoundingClientRect().left;
    const distance = (point) => Math.abs(this.x(point.time) - x);
    this.read(this.points.reduce((a, b) => (distance(b) < distance(a) ? b : a)));
  }

  move(event) {
    const last = this.points.length - 1;
    const at = this.at ? this.points.indexOf(this.at) : last;
    const hour = Math.max(1, Math.round(kHour / this.period));
    const to = {
      ArrowLeft: at - 1, ArrowDown: at - 1, ArrowRight: at + 1, ArrowUp: at + 1,
      PageDown: at - hour, PageUp: at + hour, Home: 0, End: last,
    }[event.key];
    if (to === undefined || last < 0) return;
    event.preventDefault();
    this.read(this.points[Math.min(Math.max(to, 0), last)]);
  }

  // Tells the value of a point; without one, the newest.
  read(point) {
    this.at = point;
    const told = point ?? this.points.at(-1);
    const words = told ? `${time(told.time)}  ${
      withUnit(valueText(this.variable, told.value), this.variable.unit)}` : '';
    setText(this.reading, words);
    this.area.setAttribute('aria-valuemin', 0);
    this.area.setAttribute('aria-valuemax', Math.max(this.points.length - 1, 0));
    this.area.setAttribute('aria-valuenow', told ? this.points.indexOf(told) : 0);
    this.area.setAttribute('aria-valuetext', words || this.summary.textContent);
    if (!this.pointer) return;
    this.pointer.replaceChildren();
    if (!point) return;
    const x = this.x(point.time), y = this.y(point.value);
    const bottom = this.area.clientHeight - kBottom;
    this.pointer.append(drawing('path', {d: `M${x} ${kTop}V${bottom}`}),
                        drawing('circle', {cx: x, cy: y, r: 4}));
  }
}
