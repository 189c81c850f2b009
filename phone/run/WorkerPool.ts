/** Workers that are made when work waits for one, each with one job at a time. */
export class WorkerPool<Job, Answer> {
  private readonly free: Worker[] = [];
  private readonly waiting: ((worker: Worker) => void)[] = [];
  private made = 0;

  constructor(
    private readonly makeWorker: () => Worker,
    private readonly most: number,
  ) {}

  async run(job: Job): Promise<Answer> {
    const worker = await this.next();
    try {
      const answer = await askWorker<Job, Answer>(worker, job);
      this.giveBack(worker);
      return answer;
    } catch (error) {
      worker.terminate();
      this.giveBack(this.makeWorker());
      throw error;
    }
  }

  private next(): Worker | Promise<Worker> {
    const free = this.free.pop();
    if (free) return free;
    if (this.made === this.most) return new Promise((found) => this.waiting.push(found));
    this.made++;
    return this.makeWorker();
  }

  private giveBack(worker: Worker): void {
    const waiting = this.waiting.shift();
    if (waiting) waiting(worker);
    else this.free.push(worker);
  }
}

function askWorker<Job, Answer>(worker: Worker, job: Job): Promise<Answer> {
  return new Promise((answered, failed) => {
    worker.onmessage = ({ data }: MessageEvent<Answer>) => answered(data);
    worker.onerror = ({ message }) => failed(new Error(message || 'A worker did not start'));
    worker.postMessage(job);
  });
}
