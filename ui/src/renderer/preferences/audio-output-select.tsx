/*
 * Offers the computer's audio outputs in a select and reports the id that is chosen. The hook
 * below lists the devices, lists them again whenever one comes or goes, and hands over the outputs
 * together with a failure text. The select stores nothing itself: the value comes from its parent.
 */
import { useEffect, useState } from 'react';
import { Note } from '../../components/signs.tsx';
import { failureText } from '../host/action-runner.ts';
import { SelectRow } from './rows.tsx';

interface AudioOutputSelectProps {
  /** Empty: the system's own output. */
  readonly value: string;
  readonly onChange: (outputId: string) => void;
}

export function AudioOutputSelect({ value, onChange }: AudioOutputSelectProps) {
  const { outputs, failure } = useAudioOutputs();
  // A chosen device that isn't listed gets an option of its own; without it the select would have
  // no option to match its value.
  const isUnplugged = value !== '' && !outputs.some(({ deviceId }) => deviceId === value);
  return (
    <>
      <SelectRow
        label="Output Device"
        help={[
          'Output device help',
          'Changing the output or unplugging a device pauses active playback. Resume when the output is ready. System default follows your operating system.',
        ]}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      >
        <option value="">System default</option>
        {isUnplugged && <option value={value}>Previously selected output unavailable</option>}
        {outputs.map(({ deviceId, label }, index) => (
          <option key={deviceId} value={deviceId}>
            {label || `Audio output ${index + 1}`}
          </option>
        ))}
      </SelectRow>
      {failure && <Note role="status">Could not list outputs: {failure}</Note>}
    </>
  );
}

/** What the computer can play sound on now; follows what is plugged in and out. */
function useAudioOutputs() {
  const [outputs, setOutputs] = useState<readonly MediaDeviceInfo[]>([]);
  const [failure, setFailure] = useState('');
  useEffect(() => {
    // Absent where the page's origin isn't secure.
    const devices: MediaDevices | undefined = navigator.mediaDevices;
    if (!devices) {
      setFailure('Audio output enumeration is unavailable.');
      return;
    }
    // Numbers the listings, since two may overlap: if the second starts before the first has
    // answered, newest is 2 and the answer with own 1 is dropped.
    let newest = 0;
    const list = async () => {
      newest += 1;
      const own = newest;
      try {
        const found = await devices.enumerateDevices();
        if (own !== newest) return;
        // The empty id already stands for the system default in the select, so both ids for it are
        // left out.
        setOutputs(found.filter(({ kind, deviceId }) => kind === 'audiooutput' && !['', 'default'].includes(deviceId)));
        setFailure('');
      } catch (error) {
        // The outputs found earlier stay on offer beside the failure.
        if (own === newest) setFailure(failureText(error));
      }
    };
    void list();
    devices.addEventListener('devicechange', list);
    return () => {
      // Own numbers start at 1, so no answer still under way can match after unmounting.
      newest = -1;
      devices.removeEventListener('devicechange', list);
    };
  }, []);
  return { outputs, failure };
}
