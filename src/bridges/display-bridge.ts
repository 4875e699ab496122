import type { DisplayEvent, DisplaySeekRequest, OutputRecovery } from './display-event.ts';
import type { PhotoRequest, PhotoResult } from './display-photo.ts';
import type { PictureRequest, PictureResult } from './display-picture.ts';
import type { ApplauseRequest, ApplauseResult, BumperAck, BumperCommand, BumperEvent } from './display-sounds.ts';
import type { DisplayState, EarlyVideo } from './display-state.ts';
import { type Bridge, listener, oneWay, recordListener } from './members.ts';

/** The singer display's side: `qmrDisplay` in its page. */
export const displayBridge = {
  ready: oneWay<readonly []>('display:ready'),
  /** -1: the page before, 1: the next. */
  onQueuePage: listener<readonly [direction: -1 | 1]>('display:queue-page'),
  /** The song that is about to start, to be loaded and kept; null: there is none any more. */
  onEarlySong: listener<readonly [song: EarlyVideo | null]>('display:early-song'),
  onOutputRecovery: listener<readonly [recovery: OutputRecovery]>('display:output-recovery'),
  /** The song is about to resume. It was paused because its file could not be read. */
  onFileReturn: listener<readonly []>('display:file-return'),
  onSeek: listener<readonly [request: DisplaySeekRequest]>('display:seek'),
  /** The id of an action whose scope is "application" or "player". */
  shortcut: oneWay<readonly [action: string]>('display:shortcut'),
  event: oneWay<readonly [event: DisplayEvent]>('display:event'),
  onBumperCommand: listener<readonly [command: BumperCommand]>('display:bumper-command'),
  bumperAck: oneWay<readonly [answer: BumperAck]>('display:bumper-ack'),
  bumperEvent: oneWay<readonly [event: BumperEvent]>('display:bumper-event'),
  bumperDeviceChange: oneWay<readonly []>('display:bumper-devicechange'),
  onApplause: listener<readonly [request: ApplauseRequest]>('display:applause'),
  applauseResult: oneWay<readonly [result: ApplauseResult]>('display:applause-result'),
  /** Applause was heard, and counts. */
  onApplauseCommitted: listener<readonly []>('display:applause-committed'),
  onPhoto: listener<readonly [request: PhotoRequest]>('display:photo'),
  photoResult: oneWay<readonly [result: PhotoResult]>('display:photo-result'),
  /** While something moves the page itself pictures what it shows. */
  onPicture: listener<readonly [request: PictureRequest]>('display:picture'),
  pictureResult: oneWay<readonly [result: PictureResult]>('display:picture-result'),
  subscribe: recordListener<DisplayState>('display:state'),
};

export type DisplayBridge = Bridge<typeof displayBridge>;
