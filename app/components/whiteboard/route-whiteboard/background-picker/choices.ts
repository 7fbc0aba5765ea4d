import type { GridType } from '../../../../lib/whiteboard/grids.ts';

const PICTURES = `${import.meta.env.BASE_URL}images/whiteboard_backgrounds`;

const PAPERS: Record<GridType, string> = {
  linesSmall: 'Lines',
  linesBig: 'Spaced Lines',
  squaresSmall: 'Graph',
  squaresBig: 'Spaced Graph',
  dotsSmall: 'Dots',
  dotsBig: 'Spaced Dots',
  handwritingSmall: 'Handwriting',
  handwritingBig: 'Large Handwriting',
  music: 'Staff',
};

export const papers = Object.entries(PAPERS).map(([type, label]) => ({
  type: type as GridType,
  label,
  src: `${PICTURES}/paper/${type}.png`,
}));

const diagrams = (labels: Record<string, string>) =>
  Object.entries(labels).map(([type, label]) => ({ label, src: `${PICTURES}/diagram/${type}.png` }));

export const graphicOrganisers = diagrams({
  twoColumn: '2 Column Organiser',
  threeColumn: '3 Column Organiser',
  fourQuadrant: '4 Quadrant Organiser',
  tChart: 'T-Chart',
  twoVennDiagram: '2 Venn Diagram',
  threeVennDiagram: '3 Venn Diagram',
});

export const sportsFields = diagrams({
  nfl: 'NFL',
  afl: 'AFL',
  basketball: 'Basketball',
  soccer: 'Soccer',
  baseball: 'Baseball',
  hockey: 'Hockey',
  volleyball: 'Volleyball',
  badminton: 'Badminton',
  tennis: 'Tennis',
});
