/*
 * Checks which web addresses a tool's text leaves held, using a database opened for each case.
 * holdNewAddresses first stores what an edit brings, and isHeldAddress then answers from those
 * rows. Where a test allows an address, that happens between two edits.
 */
import { expect, test } from 'vitest'
import { newestDatabase } from '../db/testing/databaseAt.ts'
import { allowAddress, holdNewAddresses, isHeldAddress } from './toolAddresses.ts'

const MINE = 'https://h.test/mine.png'

async function held(before: string, after: string, addresses: string[], others: string[] = []): Promise<string[]> {
  const { connection } = await newestDatabase()
  await holdNewAddresses(connection, before, after, others)
  const answers = await Promise.all(addresses.map((address) => isHeldAddress(connection, address)))
  connection.close()
  return addresses.filter((_address, index) => answers[index])
}

test.each([
  ['a picture', '![](https://a.test/x.png?words)', 'https://a.test/x.png?words'],
  ['one in other capitals', '![](HTTPS://a.test/x)', 'HTTPS://a.test/x'],
  ['one without a scheme', '![](//a.test/x)', '//a.test/x'],
  ['one with blanks', '![](<https://a.test/x?the words>)', 'https://a.test/x?the words'],
  ['one with escaped signs', '![](https\\://a.test/\\(x)', 'https://a.test/(x'],
  ['one by reference', '![a][r]\n\n[r]:https://a.test/x', 'https://a.test/x'],
  ['one that is code until the user changes that', '`![](https://a.test/x)`', 'https://a.test/x'],
  ['one in a topic', JSON.stringify({ doc: { src: 'https://a.test/\t"x"' } }), 'https://a.test/\t"x"'],
])('the address of %s is held when a tool writes it', async (_name, text, address) => {
  // MINE stands in none of these texts, so it must not come back as held.
  expect(await held('', text, [address, MINE])).toEqual([address])
})

test('a picture that the page or another page had keeps loading, also when the text beside it changes', async () => {
  const other = 'https://h.test/other.png'
  // An address is stored up to the next blank, so 明天 after the bracket makes it look new. MINE
  // still loads because, as a picture of the old text, it is stored as allowed.
  const after = `![](${MINE})明天 ![](${other}) ![](${MINE}?words)`
  expect(await held(`![](${MINE})今天`, after, [MINE, other, `${MINE}?words`], [other])).toEqual([`${MINE}?words`])
})

test('an allowed address is not held again when it is copied, and a longer one that begins with it stays held', async () => {
  const { connection } = await newestDatabase()
  const [first, second] = ['https://a.test/x', 'https://a.test/x)y']
  const page = `![](${first}) ![](<${second}>)`
  await holdNewAddresses(connection, '', page)
  await allowAddress(connection, first)
  // The address in angle brackets is stored up to the end of its line, so the added picture makes
  // a new entry. `second` is passed as a kept picture, but it is already held and so is not marked
  // as allowed.
  await holdNewAddresses(connection, page, `${page} ![](${first})`, [first, second])
  expect([await isHeldAddress(connection, first), await isHeldAddress(connection, second)]).toEqual([false, true])
  connection.close()
})
