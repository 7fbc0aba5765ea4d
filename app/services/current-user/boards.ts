/** The whiteboard boards of whoever is signed in. */
export default class BoardData {
  clearBoards() {}
}
