/*
 * Checks by tables which links lead to a video that can be played, and which day a creation value
 * stands for; whatever is refused gives null.
 */
import { expect, test } from 'vitest';
import { addedDay, watchedVideo } from './catalog-values.ts';

const ID = 'moon_video1';

test.each([
  [`https://youtu.be/${ID}/?t=7`, ID],
  [`https://www.youtube.com:443/watch?t=7&v=${ID}#now`, ID],
  [`https://m.youtube.com/watch?v=${ID}&v=${ID}`, null],
  [`https://youtube.com/shorts/${ID}`, null],
  [`https://youtube.com.example/watch?v=${ID}`, null],
  [`http://youtu.be/${ID}`, null],
  [`https://ana@youtu.be/${ID}`, null],
  [`https://youtu.be:8443/${ID}`, null],
  ['https://youtu.be/moon', null],
  [ID, null],
])('%s leads to the video %s', (link, video) => {
  expect(watchedVideo(link)).toBe(video);
});

// The offset in the parentheses isn't counted. 253402300800000 is one millisecond past the last
// that is accepted, and a written date keeps its own day, whatever day it is in UTC.
test.each([
  ['/Date(1700000000000+0100)/', '2023-11-14'],
  ['/Date(-1)/', null],
  ['/Date(253402300800000)/', null],
  ['2024-03-01T23:30:00-05:00', '2024-03-01'],
  ['2024-02-30', null],
  [null, null],
])('what was created at %s was added on %s', (created, day) => {
  expect(addedDay(created)).toBe(day);
});
