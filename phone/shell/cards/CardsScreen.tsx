import { type ReactElement, useEffect, useState } from 'react';
import type { OwnCard } from '../../PhoneView';
import { nameOnCard } from '../../system/PhoneBookCards';
import { useControls, usePhoneView } from '../usePhoneView';
import { CardFormPage } from './CardFormPage';

/** The phone's own app for contacts. */
export function CardsScreen(): ReactElement | null {
  const { pressBack } = useControls();
  const { cards, phoneBook } = usePhoneView();
  if (!cards) return null;
  const { page } = cards;
  const card = page.kind === 'card' ? phoneBook.find(({ recordID }) => recordID === page.recordID) : undefined;
  const isFirst = page === cards.first;
  return (
    <div className="cards" role="region" aria-label="Phone contacts">
      <header>
        <button type="button" className="quiet" onClick={pressBack}>
          {isFirst ? (cards.isForApp ? '‹ Tesmo' : '‹ Home') : '‹ Back'}
        </button>
      </header>
      {page.kind === 'form' ? <CardFormPage filledIn={page.card} /> : card ? <CardPage card={card} /> : <CardList />}
    </div>
  );
}

const titleOf = (card: OwnCard): string =>
  nameOnCard(card) || card.emailAddresses[0]?.email || card.phoneNumbers[0]?.number || 'No name';

function CardList(): ReactElement {
  const { openCards } = useControls();
  const { phoneBook } = usePhoneView();
  const sorted = phoneBook.toSorted((one, other) => titleOf(one).localeCompare(titleOf(other)));
  return (
    <>
      <h2>Contacts</h2>
      {sorted.length === 0 && <p>Nobody yet</p>}
      <ul>
        {sorted.map((card) => (
          <li key={card.recordID}>
            <button type="button" onClick={() => openCards({ kind: 'card', recordID: card.recordID })}>
              <Photo card={card} size={36} />
              <span>{titleOf(card)}</span>
              {card.isStarred && <Star />}
            </button>
          </li>
        ))}
      </ul>
      <button type="button" className="main" onClick={() => openCards({ kind: 'form', card: {} })}>
        New contact
      </button>
    </>
  );
}

const Star = (): ReactElement => (
  <span className="star" role="img" aria-label="starred">
    ★
  </span>
);

function CardPage({ card }: { card: OwnCard }): ReactElement {
  const { openCards, saveCard } = useControls();
  const { company, emailAddresses, isStarred, phoneNumbers } = card;
  const lines = [
    ...phoneNumbers.map(({ label, number }) => [label, number]),
    ...emailAddresses.map(({ label, email }) => [label, email]),
  ];
  return (
    <>
      <Photo card={card} size={96} />
      <h2>{titleOf(card)}</h2>
      {company && company !== titleOf(card) && <p>{company}</p>}
      <div className="cardActions">
        <button
          type="button"
          aria-pressed={isStarred}
          onClick={() => void saveCard({ recordID: card.recordID, isStarred: !isStarred })}
        >
          {isStarred ? '★ Starred' : '☆ Star'}
        </button>
        <button type="button" onClick={() => openCards({ kind: 'form', card })}>
          Edit
        </button>
      </div>
      <dl>
        {lines.map(([label, value]) => (
          <div key={value}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </>
  );
}

export function Photo({ card, size }: { card: OwnCard; size: number }): ReactElement {
  const { photoOnCard } = useControls();
  const [url, setUrl] = useState<string | null>(null);
  useEffect(() => {
    let shown: string | null = null;
    let isOver = false;
    void photoOnCard(card).then((photo) => {
      if (isOver) return;
      shown = photo && URL.createObjectURL(photo);
      setUrl(shown);
    });
    return () => {
      isOver = true;
      if (shown) URL.revokeObjectURL(shown);
    };
  }, [card, photoOnCard]);
  const measures = { width: size, height: size, fontSize: size * 0.42 };
  return (
    <span className="photo" style={measures} aria-hidden="true">
      {url ? <img src={url} alt="" /> : titleOf(card).slice(0, 1).toUpperCase()}
    </span>
  );
}
