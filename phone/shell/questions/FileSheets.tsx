import type { ReactElement } from 'react';
import type { GivenFile } from '../../questions';
import { FileButton } from '../FileButton';
import type { QuestionProps } from './QuestionProps';
import { Sheet } from './Sheet';

const mediaTypes = { photo: 'image/*', video: 'video/*', mixed: 'image/*,video/*' };

export const LibrarySheet = ({ asked, answer }: QuestionProps<'library'>): ReactElement => {
  const { mediaType, selectionLimit = 1 } = asked;
  const give = (files: GivenFile[]): void => answer(selectionLimit ? files.slice(0, selectionLimit) : files);
  return (
    <Sheet title="Photo library" cancel={() => answer(null)}>
      <p>Pictures and videos come from this computer.</p>
      <FileButton accept={mediaTypes[mediaType]} multiple={selectionLimit !== 1} give={give}>
        Choose
      </FileButton>
    </Sheet>
  );
};

export const DocumentsSheet = ({ asked, answer }: QuestionProps<'documents'>): ReactElement => (
  <Sheet title="Files" cancel={() => answer(null)}>
    <p>Documents come from this computer.</p>
    <FileButton
      accept={asked.type.includes('*/*') ? '' : asked.type.join(',')}
      multiple={asked.allowMultiSelection}
      give={answer}
    >
      Choose
    </FileButton>
  </Sheet>
);
