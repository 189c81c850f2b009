/** Lets a stream be heard. Answers the way to end it. */
export function play(stream: MediaStream): () => void {
  const speaker = new Audio();
  speaker.srcObject = stream;
  speaker.play().catch((error: Error) => {
    if (error.name !== 'AbortError') console.warn('The call is not heard:', error);
  });
  return () => {
    speaker.pause();
    speaker.srcObject = null;
  };
}
