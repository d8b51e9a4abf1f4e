import { intoView, once } from '../base/focus';
import type { SavedFileLocation } from '../client/records';

interface Props {
    notice: string;
    file: SavedFileLocation;
    onOpenFolder: () => void;
}

// Where the file lies that goes to another computer.
export const SavedCopy = ({ notice, file, onOpenFolder }: Props) => (
    <div className="draw-controls" key={file.filename} ref={once(file, intoView)} data-brought>
        <p role="status">{notice}</p>
        <p className="muted">{file.directory}</p>
        <button type="button" className="button-secondary" onClick={onOpenFolder}>
            Открыть папку копий
        </button>
    </div>
);
