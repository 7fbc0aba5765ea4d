export default import.meta.glob('../templates/home/rooms/room{.gts,/**/*.gts}', { eager: true });
