export function LibraryView() {
  return <h2>Song Library</h2>;
}
