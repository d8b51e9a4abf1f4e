import type { ComponentProps, ReactNode } from 'react';
import { showTop } from '../controls/focus';

interface Props extends ComponentProps<'table'> {
    caption?: string;
    columns: string[];
    rowCount: number;
    below?: ReactNode; // a line that ends the list
}

// A list with its headings; the children are its body, or several. It takes every property of a `table`.
export function ListTable({ caption, columns, rowCount, below, className = '', children, ...table }: Props) {
    const list = (
        <div className="draw-list-table-container" data-long={rowCount > 40} tabIndex={0} onFocus={showTop}>
            <table {...table} className={`draw-list-table ${className}`}>
                {caption && <caption>{caption}</caption>}
                <thead>
                    <tr>
                        {columns.map((heading) => (
                            <th key={heading} scope="col">
                                {heading}
                            </th>
                        ))}
                    </tr>
                </thead>
                {children}
            </table>
        </div>
    );
    if (!below) return list;
    return (
        <div className="table-with-text">
            {list}
            {below}
        </div>
    );
}
