import '../window-bridges.ts';

qmrDisplay.ready();
