import { randomUUID } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { MAX_FILE_BYTES, writeBytes } from '../files/StoredFiles';
import { type Endpoint, HttpError, json } from '../http/visit';
import type { VideoRoom } from './VideoRoom';
import type { VideoRooms } from './VideoRooms';

interface SharedBytes {
  path: string;
  size: number;
}

/**
 * "/filesharing/ROOM/CONFERENCEID/FILENAME": whoever sits in the room posts a file for all, or gets one that anybody posted.
 * The conference id is the right to do so, and tells who it is. Files last as long as their room.
 */
export class RoomFiles {
  /** By name; null while the file is on its way here. */
  private readonly byRoom = new WeakMap<VideoRoom, Map<string, SharedBytes | null>>();

  constructor(
    private readonly rooms: VideoRooms,
    private readonly folder: string,
  ) {
    rmSync(folder, { recursive: true, force: true }); // left behind by a server that was killed
    mkdirSync(folder, { recursive: true });
  }

  readonly endpoint: Endpoint = async ({ method, segments, request }) => {
    const [address = '', session = '', filename, ...more] = segments;
    if (!filename || more.length > 0) throw new HttpError(404, 'Not found');
    const place = this.rooms.seatIn(address.toLowerCase(), session);
    if (!place) throw new HttpError(403, 'Not in this conference');

    const files = this.filesOf(place.room);
    if (method === 'GET') {
      const file = files.get(filename);
      if (!file) throw new HttpError(404, 'No such file');
      const headers = { 'Content-Type': 'application/octet-stream', 'Content-Length': file.size };
      return { headers, body: (await open(file.path)).createReadStream() };
    }
    if (method !== 'POST') throw new HttpError(405, 'Only GET and POST');
    if (Number(request.headers['content-length']) > MAX_FILE_BYTES) throw new HttpError(413, 'File too large');

    // Two people may share a "photo.jpg" at the same moment: neither gets the other's place.
    if (files.has(filename)) throw new HttpError(409, 'There is such a file');
    files.set(filename, null);
    const path = join(this.folder, randomUUID());
    try {
      const { size } = await writeBytes(request, path);
      if (!this.rooms.seatIn(place.room.address, session)) throw new HttpError(403, 'Not in this conference');
      files.set(filename, { path, size });
      place.room.share({ filename, filesize: size }, place.seat);
    } catch (error) {
      files.delete(filename);
      rmSync(path, { force: true });
      throw error;
    }
    return json({});
  };

  private filesOf(room: VideoRoom): Map<string, SharedBytes | null> {
    const known = this.byRoom.get(room);
    if (known) return known;
    const files = new Map<string, SharedBytes | null>();
    this.byRoom.set(room, files);
    room.whenOver(() => {
      for (const file of files.values()) if (file) rmSync(file.path, { force: true });
    });
    return files;
  }
}
