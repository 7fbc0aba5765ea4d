/** The orders in which the drive can sort its files. The first order is the default. */
export const SORT_OPTIONS = [
  {
    sort: 'modified_at',
    direction: 'descending',
    label: 'route_direct_video_cloud_file_browser.modified_at_descending_label',
  },
  {
    sort: 'modified_at',
    direction: 'ascending',
    label: 'route_direct_video_cloud_file_browser.modified_at_ascending_label',
  },
  { sort: 'name', direction: 'ascending', label: 'route_direct_video_cloud_file_browser.name_ascending_label' },
  { sort: 'name', direction: 'descending', label: 'route_direct_video_cloud_file_browser.name_descending_label' },
  { sort: 'size', direction: 'descending', label: 'route_direct_video_cloud_file_browser.size_descending_label' },
  { sort: 'size', direction: 'ascending', label: 'route_direct_video_cloud_file_browser.size_ascending_label' },
] as const;

/**
 * A union of the entries as they stand. `as const` keeps the literal values, so `size` with
 * `ascending` fits only together with its own label, and a plain `string` doesn't fit. An entry
 * added to the list joins the type by itself.
 */
export type SortOption = (typeof SORT_OPTIONS)[number];
