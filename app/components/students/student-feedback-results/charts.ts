import type { ChartConfiguration } from 'chart.js';
import { EMPTY_COLOUR, type sharesOf } from './answers.ts';

type Chart = Required<Pick<ChartConfiguration, 'data' | 'options'>>;

/** The axis reaches at least this number, so that the first answer doesn't fill the chart. */
const LEAST_MAXIMUM = 5;
/**
 * The width of the axis on the left of the bars. The style sheet indents the labels below the bars by the same width.
 */
const AXIS_WIDTH_PX = 40;
const LINE = '#e2dcea';

const common = {
  maintainAspectRatio: false,
  plugins: { legend: { display: false }, tooltip: { enabled: false } },
};

export function barChart(counts: number[], colour: string): Chart {
  const data = counts.map((count): [number, number] => (count > 0 ? [0.1, count + 0.01] : [0.1, 0.15]));
  return {
    data: {
      labels: counts.map(() => ''),
      datasets: [{ backgroundColor: colour, barPercentage: 0.5, borderRadius: 4, categoryPercentage: 1, data }],
    },
    options: {
      ...common,
      scales: {
        x: { border: { display: false }, grid: { display: false }, ticks: { display: false } },
        y: {
          afterFit: (scale: { width: number }) => void (scale.width = AXIS_WIDTH_PX),
          border: { dash: [4, 4], display: false },
          grid: { color: LINE, drawTicks: false },
          max: Math.max(LEAST_MAXIMUM, ...counts),
          min: 0,
          ticks: { font: { size: 14, weight: 500 }, precision: 0 },
        },
      },
    },
  };
}

/** Without answers, the chart is one full ring. */
export function pieChart(shares: ReturnType<typeof sharesOf>): Chart {
  const slices = shares.length > 0 ? shares : [{ colour: EMPTY_COLOUR, count: 1, label: '' }];
  return {
    data: {
      labels: slices.map(({ label }) => label),
      datasets: [
        { backgroundColor: slices.map(({ colour }) => colour), borderWidth: 0, data: slices.map(({ count }) => count) },
      ],
    },
    options: common,
  };
}
